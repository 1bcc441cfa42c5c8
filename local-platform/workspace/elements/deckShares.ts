/*
 * Lets hosts share a deck by link and lets people without an account open it. Making a link copies
 * the deck's name and file addresses into a share record, so later edits of the deck leave the
 * link as it was. A visitor first asks whether a password is needed, then requests access, and
 * receives file addresses that carry a sealed pass. Each visitor route looks the share up anew, so
 * revoking it, its expiry or the removal of the deck also ends addresses already handed out. Hosts
 * manage links through their right to change the deck.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { DAY_MS } from '@protocol/durations'
import { numberOf } from '@protocol/fields'
import { readDeck } from '@/elements/records/media/presentation'
import { safeLink } from '@/lib/safety/safeLink'
import { hashPassword } from '../../accounts/users/passwords'
import { openSharedPasswords } from '../../accounts/users/sharedPasswords'
import { networkOf } from '../../ground/effort'
import { bodyOf, queryOf, type Fields } from '../../ground/http/fields'
import { OPEN_TO_VISITORS } from '../../ground/http/openToVisitors'
import { RateLimit } from '../../ground/http/rateLimit'
import { badRequest, forbidden, notFound } from '../../ground/refusal'
import { MADE_BY_HAND, recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { headersOfFile } from '../../services/files/fileTypes'
import { reachOf } from '../entities/entityReach'
import { LIBRARY } from '../entities/entityRules'
import { ELEMENTS } from './libraryRecords'
import { needLibraryUser } from './needLibraryUser'

/** A link to a deck as it was when the link was made. */
interface DeckShare {
  presentationId: string
  shareCode: string
  name: string
  fileType: 'pdf' | 'image'
  /** One PDF, or one picture for each slide. */
  addresses: readonly string[]
  /**
   * Null means that the link opens without a password.
   */
  passwordHash: string | null
  expiresAt: string | null
  viewCount: number
  /**
   * Turns false only when a host revokes the link. Expiry is worked out from expiresAt at each use
   * and is never written here.
   */
  isActive: boolean
}

const DECK_SHARES = recordKind<DeckShare>('deck-share', ['shareCode', 'presentationId'], MADE_BY_HAND)

/** At least 128 bits. */
const SHARE_CODE = /^[\w-]{22,64}$/
const PASS_PURPOSE = 'shared deck'
const PASS_LIFE_MS = 12 * 3_600_000

/** Lets a browser that was given access fetch the deck's files. */
interface Pass {
  shareId: string
  until: number
}

type ShareRequest = FastifyRequest<{ Params: { id: string; code: string; place: string } }>

/** Where a deck's pages are now. */
function filesOf(element: unknown): readonly string[] {
  const { pdfUrl, images } = readDeck(element)
  return pdfUrl ? [pdfUrl] : images
}

/**
 * The link ends at the very moment of expiry, not after it. One without a moment never runs out.
 */
const hasRunOut = ({ clock }: Platform, { expiresAt }: DeckShare) =>
  expiresAt !== null && Date.parse(expiresAt) <= clock.now()

/**
 * Picks its fields one by one, so the password hash stays on the server and only the fact that
 * there is one goes out. To the host, a link that has run out looks inactive, just like a revoked
 * one.
 */
function showToOwner(platform: Platform, share: Stored<DeckShare>) {
  const { id, presentationId, shareCode, name, fileType, expiresAt, viewCount, createdAt } = share
  return {
    id,
    presentationId,
    shareCode,
    name,
    fileType,
    expiresAt,
    viewCount,
    createdAt,
    fileUrl: share.addresses[0],
    hasPassword: share.passwordHash !== null,
    neverExpires: expiresAt === null,
    isActive: share.isActive && !hasRunOut(platform, share),
  }
}

function needExpiry({ clock }: Platform, body: Fields): string | null {
  if (body.flag('neverExpires')) return null
  const moment = Date.parse(body.text('expiresAt'))
  // Written as a negation because text that is no date parses to NaN, and NaN fails every
  // comparison. A plain "moment <= now" would let it through.
  if (!(moment > clock.now())) throw badRequest('Choose a moment in the future.')
  return new Date(moment).toISOString()
}

/** How a host makes, finds and switches off the links of a deck. */
function ownerRoutes(api: FastifyInstance, platform: Platform) {
  const { records, events } = platform
  const shares = records.of(DECK_SHARES)
  // The one check of rights for all owner routes: the caller must be allowed to change the deck,
  // not merely to view it. The returned copy carries the caller's account as owner, and that
  // account then owns new links and receives the events.
  const needDeck = (request: FastifyRequest, id: string) => {
    const caller = needLibraryUser(platform, request)
    const reach = reachOf(platform, LIBRARY, caller, 'change')
    const element = records.of(ELEMENTS).find({ ...reach, id })
    if (!element) throw notFound('Only presentations of your own library can be shared.')
    return { ...element, ownerId: caller.accountId }
  }

  api.get('/entities/shared-presentation', (request) => {
    const query = queryOf(request)
    const deck = needDeck(request, query.text('presentationId'))
    const files = filesOf(deck).join()
    // Order and number of the files count too, so swapping two slides also marks a link as
    // outdated.
    return shares
      .list({ presentationId: deck.id }, { descending: true })
      .map((share) => ({ ...showToOwner(platform, share), isOutdated: share.addresses.join() !== files }))
      .filter(({ isActive }) => isActive || !query.flag('isActive'))
  })

  api.post('/entities/shared-presentation', async (request, reply) => {
    const body = bodyOf(request)
    const element = needDeck(request, body.text('presentationId'))
    const { name, pdfUrl } = readDeck(element)
    const addresses = filesOf(element)
    if (!addresses.every((address) => safeLink(address)))
      throw badRequest('This presentation has no file yet.')
    const expiresAt = needExpiry(platform, body)
    const password = body.flag('hasPassword') ? body.text('password') : null
    // Null means no password was wanted and passes. An empty one was wanted but not given; without
    // this check it would skip the hashing below and be stored as it is.
    if (password === '') throw badRequest('Enter a password.')
    const passwordHash = password && (await hashPassword(password))
    // Hashing takes time, in which the deck may have been deleted or the caller may have lost
    // access, so the right is checked a second time.
    needDeck(request, element.id)
    const shareCode = body.text('shareCode')
    // Stands after the last await: nothing else can run between this search and the creation
    // below, so two requests with the same code cannot both find it free.
    if (!SHARE_CODE.test(shareCode) || shares.find({ shareCode }))
      throw badRequest('This code cannot be used.')
    const { id: presentationId, ownerId } = element
    // The record and its announcement belong to one transaction, so a failure in either must not
    // leave the other behind.
    const share = records.transaction(() => {
      const made = shares.create({
        ownerId,
        presentationId,
        shareCode,
        name,
        addresses,
        passwordHash,
        expiresAt,
        fileType: pdfUrl ? 'pdf' : 'image',
        viewCount: 0,
        isActive: true,
      })
      events.announce('record.created', ownerId, { kind: 'shared-presentation', id: made.id })
      return made
    })
    void reply.code(201)
    return showToOwner(platform, share)
  })

  api.put('/entities/shared-presentation/:id', (request: ShareRequest) => {
    const share = shares.get(request.params.id)
    // A share holds no rights of its own: whoever may change its deck may revoke it.
    const { ownerId } = needDeck(request, share?.presentationId ?? '')
    // Only a change to false is accepted, so a revoked link cannot be switched on again or altered
    // in any other way.
    if (!share || bodyOf(request).all.isActive !== false) throw badRequest('A link can only be revoked.')
    shares.update(share.id, { isActive: false })
    events.announce('record.updated', ownerId, { kind: 'shared-presentation', id: share.id })
    return showToOwner(platform, { ...share, isActive: false })
  })
}

/**
 * The routes for people with a link. Unknown, revoked and expired links, and links of deleted
 * decks, all get the same answer.
 */
function visitorRoutes(api: FastifyInstance, platform: Platform) {
  const { records, files, seals, clock } = platform
  const shares = records.of(DECK_SHARES)
  const isRightPassword = openSharedPasswords(platform, { allowed: 10, windowMs: 60_000 })
  // Used as a memory of who was counted, not to turn people away: the first view in a day is
  // allowed and counted, and further ones are merely not counted.
  const views = new RateLimit(clock.now, { allowed: 1, windowMs: DAY_MS })
  platform.events.on('platform.reset', () => views.clear())

  /** Each browser counts once a day, however often it loads the page. */
  function countView(request: ShareRequest, { id, viewCount }: Stored<DeckShare>) {
    const browser = bodyOf(request).text('viewerId') || `${request.ip} ${request.headers['user-agent']}`
    // The share's id is part of the key, so one browser counts once for each link it opens.
    const viewer = `${id} ${browser}`
    if (views.allow(viewer)) shares.update(id, { viewCount: viewCount + 1 })
  }

  // All visitor routes go through here. The deck itself must still exist, although the share has
  // its own copy of the addresses.
  function needOpenShare({ params }: ShareRequest) {
    const share = shares.find({ shareCode: params.code, isActive: true })
    if (!share || hasRunOut(platform, share) || !records.of(ELEMENTS).get(share.presentationId))
      throw notFound('This link has expired or is no longer available.')
    return share
  }

  async function needPassword(request: ShareRequest, { id, passwordHash }: Stored<DeckShare>) {
    const body = bodyOf(request)
    // With the link's id in the network key, wrong guesses at one link do not use up the tries of
    // the same network at another.
    const asker = { network: `${networkOf(request.ip)} ${id}`, browser: body.text('viewerId') }
    if (!(await isRightPassword(asker, body.text('password'), passwordHash)))
      throw forbidden('That password is not right. Check it and try again.')
  }

  /** A stored file's own address would outlast the link, so visitors get one that ends with it. */
  function visitorAddresses({ id, shareCode, addresses }: Stored<DeckShare>): string[] {
    // One token serves all files of the deck. It names the share, not a file, and lasts twelve
    // hours at most; a link that ends earlier takes it along.
    const token = seals.seal(PASS_PURPOSE, { shareId: id, until: clock.now() + PASS_LIFE_MS } satisfies Pass)
    const base = `${platform.origin}/api/shared-presentations/${shareCode}/files`
    // The position stands in for the stored address: the third slide becomes
    // ".../files/2?token=...". An address without a stored file goes out unchanged, since this
    // platform cannot serve it.
    return addresses.map((address, index) =>
      files.findByUrl(address) ? `${base}/${index}?token=${token}` : address,
    )
  }

  api.get('/shared-presentations/:code', OPEN_TO_VISITORS, (request: ShareRequest) => {
    const { name, passwordHash } = needOpenShare(request)
    return { success: true, share: { name }, requires_password: passwordHash !== null }
  })

  api.post('/shared-presentations/:code/access', OPEN_TO_VISITORS, async (request: ShareRequest) => {
    const asked = needOpenShare(request)
    if (asked.passwordHash !== null) await needPassword(request, asked)
    // The link may have been revoked or viewed while the password was checked.
    const share = needOpenShare(request)
    countView(request, share)
    const { name, fileType } = share
    const addresses = visitorAddresses(share)
    // Only a deck of several pictures gets slides. With a single file, fileUrl already says
    // everything.
    const data = addresses.length > 1 ? { slides: addresses.map((url) => ({ url })) } : undefined
    return { success: true, share: { name }, presentation: { name, fileType, fileUrl: addresses[0], data } }
  })

  api.get('/shared-presentations/:code/files/:place', OPEN_TO_VISITORS, (request: ShareRequest, reply) => {
    const share = needOpenShare(request)
    const pass = seals.open<Pass>(PASS_PURPOSE, queryOf(request).text('token'))
    // A place that is no number becomes -1, which no list has, so it ends in the 404 below instead
    // of picking a slide.
    const file = files.findByUrl(share.addresses[numberOf(request.params.place, -1)] ?? '')
    // The pass must name this very share: one from another deck opens nothing here, even if it is
    // still valid. A missing pass, a missing file and a guarded file all give the same 404.
    if (pass?.shareId !== share.id || pass.until <= clock.now() || !file || file.isGuarded) throw notFound()
    // With no-cache a browser has to ask again before it shows its stored copy, so the checks
    // above run again once the link has ended. The two options keep sendFile from replacing the
    // headers set here.
    return reply
      .headers({ ...headersOfFile(file.key), 'Cache-Control': 'private, no-cache' })
      .sendFile(file.key, files.folder, { contentType: false, cacheControl: false })
  })
}

/** Links by which people outside a session look at a deck. */
export function deckShareRoutes(api: FastifyInstance, platform: Platform) {
  ownerRoutes(api, platform)
  visitorRoutes(api, platform)
}
