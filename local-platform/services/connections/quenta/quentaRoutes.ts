/*
 * Serves the routes for linking a workspace with an outside service, checking and configuring that
 * link, and following or repeating what is sent. Each handler first establishes that the caller
 * may manage integrations, and takes the workspace from that check, not from the request body.
 * Routes that need a working link go through one helper, while status, connecting, resuming and
 * disconnecting also deal with a missing or paused one. Deliveries held back by a refused token
 * are sent again as soon as connecting, resuming or testing succeeds.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { QUENTA_PENDING_STATES, QUENTA_SYNC_CATEGORIES, type QuentaStatus } from '@protocol/connections'
import { DAY_MS } from '@protocol/durations'
import { recordOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { bodyOf, type IdRequest } from '../../../ground/http/fields'
import { badRequest, notFound, Refusal } from '../../../ground/refusal'
import { noneOf, oneOf, within } from '../../../ground/storage/conditions'
import type { Platform } from '../../../platform'
import { RECORDINGS } from '../../../workspace/recordings/recordingRecords'
import { needWebAddress } from '../../webhooks/outboundWebhooks'
import { findPausedLink, needIntegratedAccount, resumeLink } from '../integrators'
import { outsideAddress } from '../standIns'
import { tellOfConnection } from '../tellOfConnection'
import {
  followEventsForQuenta,
  QUENTA_DELIVERIES,
  sendDelivery,
  showDelivery,
  syncEvent,
} from './quentaDeliveries'
import {
  askQuenta,
  checkQuentaLink,
  findQuentaLink,
  QUENTA_LINKS,
  QUENTA_TOKEN_PURPOSE,
  TOKEN_REJECTED,
  UNREACHABLE,
} from './quentaLinks'

const PATH = '/integrations/quenta'
const DEFAULT_BASE_URL = 'https://api.quenta.example'
/** How many deliveries the stand-in counts as a day's quota. */
const DAILY_QUOTA = 1000
const MAX_LISTED = 20

/**
 * Lets only an accepted token pass. A refusal is answered as a bad request, silence as a 502,
 * because silence says nothing about the token.
 */
function needAccepted(answer: ReturnType<typeof askQuenta>) {
  if (answer === 'refused') throw badRequest(TOKEN_REJECTED)
  if (answer === 'silent') throw new Refusal(502, UNREACHABLE)
}

/**
 * A paused link counts as not connected here, since `findQuentaLink` hides it.
 */
function needLink(platform: Platform, request: FastifyRequest) {
  const ownerId = needIntegratedAccount(platform, request)
  const link = findQuentaLink(platform, ownerId)
  if (!link) throw badRequest('Quenta is not connected.')
  return { ...link, ownerId }
}

/**
 * `success` says that the request was handled, even if the service stayed silent. The outcome is
 * in the delivery's state, and its detail, if there is one, becomes the message.
 */
function answerAttempt(attempt: Parameters<typeof showDelivery>[0]) {
  return {
    success: true,
    delivery: showDelivery(attempt),
    message: attempt.detail ?? text('Sent to Quenta.'),
  }
}

function linkRoutes(api: FastifyInstance, platform: Platform) {
  const { records, seals, clock } = platform
  const [links, deliveries] = [records.of(QUENTA_LINKS), records.of(QUENTA_DELIVERIES)]

  api.get(`${PATH}/status`, (request): QuentaStatus => {
    const ownerId = needIntegratedAccount(platform, request)
    const link = findQuentaLink(platform, ownerId)
    const standInUrl = outsideAddress(platform, 'quenta', request)
    // Looks at the same record as `findQuentaLink` but returns it only if its maker is unknown, so
    // a workspace's link is either usable or paused. A paused one still shows its own base
    // address.
    const paused = findPausedLink(platform, QUENTA_LINKS, ownerId)
    if (!link) {
      const baseUrl = paused?.baseUrl ?? DEFAULT_BASE_URL
      return { connected: false, isPaused: paused !== null, baseUrl, standInUrl }
    }
    const { baseUrl, syncSettings, isTokenRejected, checkedAt } = link
    // Health is the last stored answer. Reading the status doesn't ask the service again.
    const health = isTokenRejected
      ? { state: 'token-rejected', detail: TOKEN_REJECTED }
      : { state: 'ok', checkedAt }
    const needsAttention = isTokenRejected || deliveries.count({ ownerId, state: 'failed' }) > 0
    return { connected: true, baseUrl, syncSettings, health, needsAttention, standInUrl }
  })

  api.post(`${PATH}/connect`, (request) => {
    const ownerId = needIntegratedAccount(platform, request)
    const body = bodyOf(request)
    const token = body.text('apiToken').trim()
    const baseUrl = needWebAddress(body.text('baseUrl').trim() || DEFAULT_BASE_URL)
    // Comes before any write, so a refused or unanswered token leaves an existing link as it was.
    needAccepted(askQuenta(platform, token))
    const hiddenToken = seals.encrypt(QUENTA_TOKEN_PURPOSE, token)
    const { user } = platform.callers.need(request)
    const made = { createdBy: user.id, checkedAt: clock.isoNow() }
    const link = { ...made, hiddenToken, baseUrl, isTokenRejected: false }
    // Searches the records directly, so that a paused link is found too. Updating it makes the
    // caller its maker, and keeps the sync settings because `link` doesn't contain them.
    const known = links.find({ ownerId })
    if (known) links.update(known.id, link)
    else links.create({ ...link, ownerId, syncSettings: {} })
    tellOfConnection(platform, ownerId, user, `connected Quenta at ${new URL(baseUrl).host}`)
    // Must follow the update, because `sendDelivery` reads the token from the stored link.
    for (const held of deliveries.list({ ownerId, state: 'held' })) sendDelivery(platform, held)
    return { success: true, baseUrl }
  })

  api.post(`${PATH}/resume`, (request) => {
    const ownerId = resumeLink(platform, QUENTA_LINKS, request)
    for (const held of deliveries.list({ ownerId, state: 'held' })) sendDelivery(platform, held)
    return { success: true }
  })

  api.post(`${PATH}/disconnect`, (request) => {
    const ownerId = needIntegratedAccount(platform, request)
    // The link and its unfinished or failed deliveries go together or not at all. A paused link
    // can be removed as well, as no usable link is required.
    records.transaction(() => {
      links.removeWhere({ ownerId })
      deliveries.removeWhere({ ownerId, state: oneOf([...QUENTA_PENDING_STATES, 'failed']) })
    })
    return { success: true }
  })

  api.post(`${PATH}/test`, (request) => {
    const link = needLink(platform, request)
    // The check stores a refusal before this throws, so the status shows the rejected token
    // afterwards. Silence leaves the stored health unchanged.
    needAccepted(checkQuentaLink(platform, link))
    const { ownerId } = link
    for (const held of deliveries.list({ ownerId, state: 'held' })) sendDelivery(platform, held)
    const lastDay = within({ from: clock.isoIn(-DAY_MS) })
    // Counted after the held deliveries went out, so those created within the last day are
    // included. The share is rounded up and capped: 1 of 1000 gives 1 percent, and 1200 give 100.
    const used = deliveries.count({ ownerId, state: 'delivered', createdAt: lastDay })
    return {
      success: true,
      usage: { quota: { percentUsed: Math.min(100, Math.ceil((used / DAILY_QUOTA) * 100)) } },
    }
  })

  api.patch(`${PATH}/sync-settings`, (request) => {
    const link = needLink(platform, request)
    const sent = recordOf(bodyOf(request).all.syncSettings)
    // Starts from the present settings, so categories that are absent or not boolean keep their
    // value. Unknown names are ignored.
    const syncSettings = { ...link.syncSettings }
    for (const category of QUENTA_SYNC_CATEGORIES)
      if (typeof sent[category] === 'boolean') syncSettings[category] = sent[category]
    links.update(link.id, { syncSettings })
    return { success: true, syncSettings }
  })
}

function deliveryRoutes(api: FastifyInstance, platform: Platform) {
  const deliveries = platform.records.of(QUENTA_DELIVERIES)

  api.post(`${PATH}/sync-now`, (request) => {
    const { ownerId } = needLink(platform, request)
    const id = bodyOf(request).text('recordingId')
    // An empty id adds no condition, and the newest completed recording is taken. A given id must
    // also belong to this workspace and be completed.
    const match = { ownerId, status: 'completed', ...(id && { id }) } as const
    const recording = platform.records.of(RECORDINGS).find(match, { descending: true })
    if (!recording) return { success: true, message: text('There is no finished recording to send yet.') }
    const attempt = syncEvent(platform, {
      name: 'recording.completed',
      ownerId,
      data: { recordingId: recording.id },
    })
    // The link was checked above and the event has a rule, so null can only mean that recordings
    // are switched off.
    return attempt
      ? answerAttempt(attempt)
      : { success: true, message: text('Sync is switched off for recordings.') }
  })

  api.get(`${PATH}/deliveries`, (request) => {
    const ownerId = needIntegratedAccount(platform, request)
    const lately = { descending: true, limit: MAX_LISTED }
    const newest = deliveries.list({ ownerId }, lately)
    // One that failed can be sent again however many have followed.
    const isOlder = noneOf(newest.map(({ id }) => id))
    // With 25 deliveries, the 20 newest come first, followed by those of the 5 older ones that
    // failed. The limit applies to each list, so up to 40 can be returned.
    const failed = deliveries.list({ ownerId, state: 'failed', id: isOlder }, lately)
    return { success: true, deliveries: [...newest, ...failed].map(showDelivery) }
  })

  api.post(`${PATH}/deliveries/:id/retry`, (request: IdRequest) => {
    // Matching the workspace along with the id makes another workspace's delivery look like a
    // missing one.
    const delivery = deliveries.find({ ownerId: needLink(platform, request).ownerId, id: request.params.id })
    if (!delivery) throw notFound()
    // A delivery that can't be retried, such as one already delivered, is returned as it stands
    // and not sent twice.
    return answerAttempt(showDelivery(delivery).canRetry ? sendDelivery(platform, delivery) : delivery)
  })
}

/** Linking a workspace with Quenta, and what is sent there. Its base address is kept and never called. */
export function quentaRoutes(api: FastifyInstance, platform: Platform) {
  followEventsForQuenta(platform)
  linkRoutes(api, platform)
  deliveryRoutes(api, platform)
}
