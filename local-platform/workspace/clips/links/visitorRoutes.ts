import type { FastifyInstance, FastifyRequest } from 'fastify'
import { DAY_MS } from '@protocol/durations'
import { isEmailAddress } from '@protocol/emailAddress'
import { openSharedPasswords } from '../../../accounts/users/sharedPasswords'
import { networkOf } from '../../../ground/effort'
import { bodyOf, normalizeEmail } from '../../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../../ground/http/openToVisitors'
import { RateLimit } from '../../../ground/http/rateLimit'
import { digestOf } from '../../../ground/oneTimeSecrets'
import { badRequest, forbidden, notFound } from '../../../ground/refusal'
import { whiteLabelOf } from '../../../partners/agency/agencies'
import type { Platform } from '../../../platform'
import { clipAddressOf, isLinkOpen } from '../clipFiles'
import { CLIP_LINKS, CLIP_VIEWS, CLIPS, type ClipView, lengthOf, type StoredClipLink } from '../clipRecords'

type LinkRequest = FastifyRequest<{ Params: { token: string } }>

const VIEW_PURPOSE = 'clip view'
const PASSWORD_TRIES = { allowed: 10, windowMs: 10 * 60_000 }
const LONGEST_EMAIL = 254
const MAX_REPLAYS = 100
/**
 * The daily limit for one link. Browsers choose their ids themselves, and each view is stored as
 * long as the clip.
 */
const NEW_VIEWERS = { allowed: 10_000, windowMs: DAY_MS }

const isEmailGated = (link: StoredClipLink) => link.requireEmail || link.permissionType === 'private'

const showShare = ({ permissionType, requireEmail, allowDownload }: StoredClipLink) => ({
  permission_type: permissionType,
  require_email: requireEmail,
  allow_download: allowDownload,
})

/** The view of a page that has opened the clip today and asks again, because the file's address has run out. */
function findOwnView({ records, seals, clock }: Platform, request: LinkRequest, linkId: string) {
  const own = seals.open<{ viewId: string }>(VIEW_PURPOSE, bodyOf(request).text('viewToken'))
  const view = own && records.of(CLIP_VIEWS).get(own.viewId)
  return view?.linkId === linkId && Date.parse(view.viewedAt) > clock.now() - DAY_MS ? view : null
}

/** A link that is unknown, switched off, expired or used up gets the same answer. */
function needOpenLink(platform: Platform, request: LinkRequest): StoredClipLink {
  const link = platform.records.of(CLIP_LINKS).find({ shareToken: request.params.token })
  const isUsedUp = link !== null && link.viewCount >= (link.maxViews ?? Infinity)
  const isOpen = link !== null && isLinkOpen(platform, link)
  if (isOpen && (!isUsedUp || findOwnView(platform, request, link.id))) return link
  throw notFound('This clip is not available. Its link may have expired or been turned off.')
}

function deviceOf(userAgent: string): ClipView['device'] {
  if (/Mobile|iPhone/.test(userAgent) && !userAgent.includes('iPad')) return 'mobile'
  return /iPad|Android|Tablet/.test(userAgent) ? 'tablet' : 'desktop'
}

function countView(platform: Platform, request: LinkRequest, newViewers: RateLimit, email?: string) {
  const { records, clock } = platform
  const userAgent = request.headers['user-agent'] ?? ''
  const browser = bodyOf(request).text('viewerId') || `${request.ip} ${userAgent}`
  return records.transaction(() => {
    // Read again: while the password was checked, others may have taken the last view.
    const { id: linkId, clipId, ownerId, viewCount, maxViews } = needOpenLink(platform, request)
    const own = findOwnView(platform, request, linkId)
    if (own) return own
    const views = records.of(CLIP_VIEWS)
    const viewer = digestOf(`${clipId} ${email ?? browser}`)
    const last = views.find({ linkId, viewer }, { descending: true })
    // If the number of views is limited, every opening counts, because browsers choose their ids
    // themselves.
    if (!maxViews && last && Date.parse(last.viewedAt) > clock.now() - DAY_MS) return last
    if (!maxViews && newViewers.waitSeconds(linkId) > 0) return null
    newViewers.count(linkId)
    records.of(CLIP_LINKS).update(linkId, { viewCount: viewCount + 1 })
    return views.create({
      ownerId,
      clipId,
      linkId,
      email,
      viewer,
      device: deviceOf(userAgent),
      viewedAt: clock.isoNow(),
      watchedSeconds: 0,
      completion: 0,
      replays: 0,
    })
  })
}

/**
 * The routes for people with a link. They learn nothing about the clip before they have entered
 * what the link asks for.
 */
export function visitorRoutes(api: FastifyInstance, platform: Platform) {
  const { records, clock, seals, events } = platform
  const isRightPassword = openSharedPasswords(platform, PASSWORD_TRIES)
  const newViewers = new RateLimit(clock.now, NEW_VIEWERS)
  events.on('platform.reset', () => newViewers.clear())

  async function checkPassword(link: StoredClipLink, request: LinkRequest) {
    const body = bodyOf(request)
    const asker = { network: `${link.id} ${networkOf(request.ip)}`, browser: body.text('viewerId') }
    if (!(await isRightPassword(asker, body.text('password'), link.passwordHash ?? null)))
      throw forbidden('Incorrect password')
  }

  api.get('/shared-clips/:token', OPEN_TO_VISITORS, (request: LinkRequest) => {
    const link = needOpenLink(platform, request)
    const hasGate = link.permissionType === 'password_protected' || isEmailGated(link)
    return { success: true, share: showShare(link), requires_access: hasGate }
  })

  api.post('/shared-clips/:token/access', OPEN_TO_VISITORS, async (request: LinkRequest) => {
    const link = needOpenLink(platform, request)
    const email = isEmailGated(link) ? normalizeEmail(bodyOf(request).text('email')) : undefined
    if (email !== undefined && (email.length > LONGEST_EMAIL || !isEmailAddress(email)))
      throw badRequest('Please enter a valid email address.')
    if (link.permissionType === 'password_protected') await checkPassword(link, request)
    const clip = records.of(CLIPS).need(link.clipId)
    const address = clipAddressOf(platform, clip, { linkId: link.id })
    // A clip that is being cut again shows nothing, and so costs no view.
    const view = address ? countView(platform, request, newViewers, email) : null
    return {
      success: true,
      share: showShare(link),
      clip: { title: clip.title, description: clip.description, file_url: address },
      owner_brand: whiteLabelOf(platform, clip.ownerId ?? ''),
      view_token: view && seals.seal(VIEW_PURPOSE, { viewId: view.id }),
    }
  })

  /** The page sends totals, so a repeated or late report does no harm. */
  api.post('/shared-clips/:token/progress', OPEN_TO_VISITORS, (request) => {
    const body = bodyOf(request)
    const views = records.of(CLIP_VIEWS)
    const view = views.need(
      seals.open<{ viewId: string }>(VIEW_PURPOSE, body.text('viewToken'))?.viewId ?? '',
    )
    const grown = (name: 'watchedSeconds' | 'completion' | 'replays', most: number) =>
      Math.max(view[name], Math.min(body.number(name) ?? 0, most))
    const replays = Math.floor(grown('replays', MAX_REPLAYS))
    const watchedSeconds = grown(
      'watchedSeconds',
      lengthOf(records.of(CLIPS).need(view.clipId)) * (replays + 2),
    )
    views.update(view.id, { replays, watchedSeconds, completion: grown('completion', 100) })
    return { success: true }
  })
}
