import { listOf, textOf } from '@protocol/fields'
import { type OutboundWebhook, WEBHOOK_EVENT_IDS, type WebhookEventId } from '@protocol/webhooks'
import { text } from '@/lib/language/text'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import { sessionsIn } from '../../events/eventRecords'
import { dueKind } from '../../ground/dueWork'
import { handleInRounds } from '../../ground/inRounds'
import { newSecret } from '../../ground/oneTimeSecrets'
import { badRequest } from '../../ground/refusal'
import { holding, noneOf } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { notify } from '../../workspace/notifications/notificationsFamily'
import { findIntegratedAccount, isMakerUnknown } from '../connections/integrators'
import { deliverWebhook, openReceivers, RETRY_WAITS_MS } from './deliverWebhook'
import { describeAttendance, describeEvent } from './eventPayloads'

export interface Webhook {
  url: string
  events: readonly WebhookEventId[]
  enabled: boolean
  hiddenSecret: string
  secretEnding: string
  consecutiveFailures: number
  /** When the current series of failures began, in milliseconds. */
  failingSince?: number
  disabledReason: OutboundWebhook['disabled_reason']
  /**
   * For a hook that an automation has subscribed: the id of its grant or API key. Null if it was
   * added in the console.
   */
  accessId: string | null
  userId?: string
  /** Who added one in the console. Earlier versions did not keep it. */
  createdBy?: string
  /** The key of the request that added one in the console. */
  requestKey?: string
}

export const WEBHOOKS = recordKind<Webhook>('webhook', ['accessId', 'userId', 'requestKey'])

/** One event for one webhook. */
interface Delivery {
  webhookId: string
  payload: object
  /** The waits before further tries. */
  laterWaitsMs: readonly number[]
  isRetry?: boolean
}

const DELIVERY = dueKind<Delivery>('webhook-delivery')
/** Where earlier versions stored deliveries that had to be repeated. */
const RETRIES = recordKind<Delivery & { dueAt: number }>('webhook-retry')

const SECRET_PURPOSE = 'webhook secret'
const LONGEST_ADDRESS = 2000
/** Those of the console, which lists no others; and as many again of all programs together. */
const MAX_WEBHOOKS = 50
/**
 * After this many failures in a row, over at least a day, the receiver may have changed hands, so
 * the webhook is switched off. The time matters because a rush of registrations can cause many
 * failures in a short outage.
 */
export const FAILURES_UNTIL_RECONNECT = 20
const FAILING_UNTIL_RECONNECT_MS = 24 * 3_600_000

export function needWebAddress(address: string): string {
  if (!isWebUrl(parseUrl(address)) || address.length > LONGEST_ADDRESS)
    throw badRequest('Enter a valid URL, including the https:// scheme.')
  return address
}

/** The known events among those sent, each once and in the order sent. */
export const readEventIds = (sent: unknown): WebhookEventId[] =>
  [...new Set(listOf(sent))].flatMap((id) => WEBHOOK_EVENT_IDS.filter((known) => known === id))

/** A new signing secret, and the fields under which it is stored. */
export function issueSecret({ seals }: Platform) {
  const secret = `whsec_${newSecret()}`
  return {
    secret,
    stored: { hiddenSecret: seals.encrypt(SECRET_PURPOSE, secret), secretEnding: secret.slice(-4) },
  }
}

export const maskSecret = (ending: string): string => `••••••••${ending}`

const needsConfirmation = (platform: Platform, webhook: Stored<Webhook>) =>
  webhook.accessId === null && isMakerUnknown(platform, webhook)

export function showWebhook(platform: Platform, webhook: Stored<Webhook>): OutboundWebhook {
  const isUnconfirmed = needsConfirmation(platform, webhook)
  return {
    id: webhook.id,
    url: webhook.url,
    events: webhook.events,
    enabled: webhook.enabled && !isUnconfirmed,
    secret_masked: maskSecret(webhook.secretEnding),
    consecutive_failures: webhook.consecutiveFailures,
    disabled_reason: webhook.disabledReason ?? (isUnconfirmed ? 'unconfirmed' : null),
  }
}

/** Stores a webhook. Returns it with its secret. */
export function addWebhook(
  platform: Platform,
  ownerId: string,
  wish: Pick<Webhook, 'url' | 'events' | 'enabled' | 'accessId' | 'userId' | 'createdBy' | 'requestKey'>,
): OutboundWebhook {
  const webhooks = platform.records.of(WEBHOOKS)
  const others = { ownerId, accessId: wish.accessId === null ? null : noneOf([null]) }
  if (webhooks.count(others) >= MAX_WEBHOOKS)
    throw badRequest('This workspace has too many webhooks. Delete one first.')
  const { secret, stored } = issueSecret(platform)
  const webhook = webhooks.create({
    ...wish,
    ...stored,
    ownerId,
    consecutiveFailures: 0,
    disabledReason: null,
  })
  return { ...showWebhook(platform, webhook), secret }
}

function countOutcome(
  { records, clock }: Platform,
  { id, url, ownerId, accessId }: Stored<Webhook>,
  isTaken: boolean,
) {
  const webhooks = records.of(WEBHOOKS)
  // It may have been deleted or reconnected while the receiver took its time.
  const now = webhooks.find({ id, url })
  if (!now || (isTaken && now.consecutiveFailures === 0)) return
  const consecutiveFailures = isTaken ? 0 : now.consecutiveFailures + 1
  const failingSince = isTaken ? undefined : (now.failingSince ?? clock.now())
  const isGivenUp =
    consecutiveFailures >= FAILURES_UNTIL_RECONNECT &&
    clock.now() - (failingSince ?? clock.now()) >= FAILING_UNTIL_RECONNECT_MS
  webhooks.update(id, {
    consecutiveFailures,
    failingSince,
    ...(isGivenUp && { enabled: false, disabledReason: 'reconnect_required' }),
  })
  // The owner is told, because the webhook stays off even when its receiver works again, and the
  // events in between are lost.
  if (isGivenUp && now.enabled && ownerId)
    notify({ records }, ownerId, {
      type: 'integration_paused',
      title: text('A webhook was switched off'),
      // Hooks of programs aren't listed in the console.
      message:
        accessId === null
          ? text('Its address has taken nothing for a day. Reconnect it under Integrations.')
          : text('The program behind it has taken nothing for a day. Connect that program again.'),
      actionUrl: '/Dashboard?tab=integrations',
    })
}

/**
 * An automation's hook stops when its maker loses the right to manage integrations, even between
 * two tries.
 */
const isWebhookWorking = (platform: Platform, webhook: Stored<Webhook>) =>
  webhook.userId
    ? findIntegratedAccount(platform, webhook.userId) === webhook.ownerId
    : !needsConfirmation(platform, webhook)

/** A crash may let a receiver get an event twice, but never costs it one. */
async function deliver(platform: Platform, { webhookId, payload, laterWaitsMs, isRetry = false }: Delivery) {
  const webhook = platform.records.of(WEBHOOKS).find({ id: webhookId, enabled: true })
  if (!webhook || !isWebhookWorking(platform, webhook)) return undefined
  const secret = platform.seals.decryptIfKnown(SECRET_PURPOSE, webhook.hiddenSecret)
  const isTaken = secret !== null && (await deliverWebhook(platform, webhook.url, payload, secret))
  return () => {
    if (isTaken || !isRetry) countOutcome(platform, webhook, isTaken)
    const [afterMs, ...rest] = laterWaitsMs
    if (isTaken || afterMs === undefined) return
    platform.due.add(DELIVERY, { webhookId, payload, laterWaitsMs: rest, isRetry: true }, { afterMs })
  }
}

/**
 * Delivers one event. If it isn't taken, this counts as one failure, and it is tried again for a day. A
 * test isn't tried again.
 */
export function sendToWebhook(
  platform: Platform,
  id: string,
  event: WebhookEventId | 'test.ping',
  data: object,
) {
  const payload = { event, timestamp: platform.clock.isoNow(), data }
  const laterWaitsMs = event === 'test.ping' ? [] : RETRY_WAITS_MS
  platform.due.add(DELIVERY, { webhookId: id, payload, laterWaitsMs })
}

/** The enabled webhooks of a workspace that have subscribed to an event. */
const findSubscribed = (platform: Platform, ownerId: string | null, event: string) =>
  platform.records
    .of(WEBHOOKS)
    .list({ ownerId, enabled: true, events: holding([event]) })
    .filter((webhook) => isWebhookWorking(platform, webhook))

/** Who has attended a session. A delivery holds only some of them, because there may be thousands. */
interface Attendance {
  sessionId: string
  /** The last one who was told of. */
  before?: string
}

const ATTENDANCE = dueKind<Attendance>('webhook-attendance')

function sendAttendance(platform: Platform, { sessionId, before }: Attendance): Attendance | null {
  const session = sessionsIn(platform).get(sessionId)
  const subscribed = session ? findSubscribed(platform, session.ownerId, 'attendance.recorded') : []
  if (!session || subscribed.length === 0) return null
  const { data, next } = describeAttendance(platform, session, before)
  if (data.attendees.length > 0 || !before)
    for (const { id } of subscribed) sendToWebhook(platform, id, 'attendance.recorded', data)
  return next ? { sessionId, before: next } : null
}

/** Sends each event to the webhooks of its workspace that have subscribed to it. */
export function followEventsForWebhooks(platform: Platform) {
  const runInTurn = openReceivers()
  platform.due.handle(DELIVERY, (delivery) =>
    runInTurn(delivery.webhookId, () => deliver(platform, delivery)),
  )
  platform.due.adopt(RETRIES, DELIVERY, ({ webhookId, payload, laterWaitsMs }) => ({
    webhookId,
    payload,
    laterWaitsMs,
    isRetry: true,
  }))
  handleInRounds(platform.due, ATTENDANCE, (round) => sendAttendance(platform, round))
  platform.events.on(WEBHOOK_EVENT_IDS, (event) => {
    const subscribed = findSubscribed(platform, event.ownerId, event.name)
    if (subscribed.length === 0) return
    if (event.name === 'attendance.recorded')
      return platform.due.add(ATTENDANCE, { sessionId: textOf(event.data.webinarId) })
    const data = describeEvent(platform, event)
    for (const { id } of subscribed) sendToWebhook(platform, id, event.name as WebhookEventId, data)
  })
}
