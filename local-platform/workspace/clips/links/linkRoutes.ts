/*
 * Lets those who may change a clip create public links to it, list them and switch them off. Every
 * request checks the right to the clip itself, since a link has no rights of its own. The settings
 * are read and checked once, on creation; later edits leave them alone. Replies hide the password
 * hash and add the viewers' emails, which are gathered from the recorded views.
 */
import type { FastifyInstance } from 'fastify'
import { SHARE_NETWORKS } from '@protocol/clips'
import { choiceOf, listOf, recordOf } from '@protocol/fields'
import { hashPassword } from '../../../accounts/users/passwords'
import { bodyOf, type Fields, queryOf, type IdRequest } from '../../../ground/http/fields'
import { newSecret } from '../../../ground/oneTimeSecrets'
import { badRequest } from '../../../ground/refusal'
import { readField } from '../../../ground/storage/spellings'
import type { Platform } from '../../../platform'
import { needClip } from '../clipAccess'
import { needsConfirmation } from '../clipFiles'
import { CLIP_LINKS, CLIP_VIEWS, PERMISSION_TYPES, type StoredClipLink } from '../clipRecords'

const PATH = '/entities/shared-clip'
const MAX_SHARES = 1_000

function showLink(platform: Platform, link: StoredClipLink) {
  const { passwordHash: _hash, sharedToPlatforms, ...shown } = link
  const emails = platform.records
    .of(CLIP_VIEWS)
    .list({ linkId: link.id })
    .flatMap(({ email }) => email ?? [])
  // Somebody who watched on several days has several views, so the emails are reduced to distinct
  // ones. The networks keep their repeats.
  return {
    ...shown,
    needsConfirmation: needsConfirmation(platform, link),
    metadata: { viewer_emails: [...new Set(emails)], shared_to_platforms: sharedToPlatforms },
  }
}

/** A time without a zone is refused, because it could mean different moments. */
function readExpiry({ clock }: Platform, sent: string): string | null {
  if (!sent) return null
  // "2099-01-01T18:00" is refused, while the same time with "Z" or "+02:00" at its end passes.
  // What is stored is in UTC.
  const time = /(Z|[+-]\d\d:\d\d)$/.test(sent) ? Date.parse(sent) : NaN
  if (Number.isNaN(time)) throw badRequest('The expiration date cannot be read.')
  if (time <= clock.now()) throw badRequest('The expiration date must be in the future.')
  return new Date(time).toISOString()
}

async function readLinkSettings(platform: Platform, body: Fields) {
  // A missing level means public, but an unknown one is refused rather than replaced, so a typing
  // error cannot make a link public.
  const permissionType = choiceOf(body.all.permissionType ?? 'public', PERMISSION_TYPES, null)
  if (!permissionType) throw badRequest('This access level does not exist.')
  const hasPassword = permissionType === 'password_protected'
  if (hasPassword && !body.text('password')) throw badRequest('Please set a password')
  // A limit of 2.9 becomes 2. Nothing or 0 ends up as null, which means no limit.
  const maxViews = Math.floor(body.number('maxViews') ?? 0)
  if (maxViews < 0) throw badRequest('The view limit cannot be negative.')
  return {
    permissionType,
    expiresAt: readExpiry(platform, body.text('expiresAt')),
    maxViews: maxViews || null,
    allowDownload: body.all.allowDownload !== false,
    requireEmail: body.flag('requireEmail'),
    passwordHash: hasPassword ? await hashPassword(body.text('password')) : undefined,
  }
}

/**
 * A host's links to a clip. After a link is created, pages can only switch it off and add where it
 * was shared.
 */
export function linkRoutes(api: FastifyInstance, platform: Platform) {
  const { records, callers, events } = platform
  const links = records.of(CLIP_LINKS)

  api.get(PATH, (request) => {
    const query = queryOf(request)
    const clip = needClip(platform, callers.need(request), query.text('clipId'), 'change')
    // Without the filter both active and inactive links are listed.
    const match = { clipId: clip.id, ...('isActive' in query.all && { isActive: query.flag('isActive') }) }
    return links.list(match, { descending: true }).map((link) => showLink(platform, link))
  })

  api.post(PATH, async (request, reply) => {
    const body = bodyOf(request)
    // Called twice, because hashing the password takes time in which the clip may be deleted or
    // the right to it withdrawn. The first call refuses early, before that work. Nothing is
    // awaited between the second one and storing the link.
    const needOwnClip = () => needClip(platform, callers.need(request), body.text('clipId'), 'change')
    needOwnClip()
    const settings = await readLinkSettings(platform, body)
    const { id: clipId, ownerId } = needOwnClip()
    const createdBy = callers.need(request).user.id
    // Set here and not read from the request, so a page cannot choose the token or the view count.
    const unused = { shareToken: newSecret(), viewCount: 0, isActive: true, sharedToPlatforms: [] }
    const link = links.create({ ...settings, ...unused, clipId, ownerId, createdBy })
    events.announce('record.created', ownerId ?? '', { kind: 'shared-clip', id: link.id })
    void reply.code(201)
    return showLink(platform, link)
  })

  api.put(`${PATH}/:id`, (request: IdRequest) => {
    const caller = callers.need(request)
    const link = links.need(request.params.id)
    needClip(platform, caller, link.clipId, 'change')
    const sent = bodyOf(request).all
    // Unknown networks are dropped. The list is cut to its maximum first, so the dropped ones
    // count towards it.
    const networks = listOf(readField(recordOf(sent.metadata), 'shared_to_platforms'))
      .slice(0, MAX_SHARES)
      .flatMap((network) => choiceOf(network, SHARE_NETWORKS, null) ?? [])
    // Once a link is off, the first operand is false, so sending true cannot revive it. Leaving
    // the field out changes nothing.
    const changed = links.update(link.id, {
      isActive: link.isActive && sent.isActive !== false,
      // By switching the link on, a person who may share the clip confirms it.
      ...(sent.isActive === true && !link.createdBy && { createdBy: caller.user.id }),
      // Networks are only added, so that a page with an older copy removes none.
      ...(networks.length > link.sharedToPlatforms.length && { sharedToPlatforms: networks }),
    })
    events.announce('record.updated', link.ownerId ?? '', { kind: 'shared-clip', id: link.id })
    return showLink(platform, changed)
  })
}
