import { listOf } from '@protocol/fields'
import { type OutboundWebhook, WEBHOOK_EVENT_IDS, type WebhookEventId } from '@protocol/webhooks'
import { parseUrl } from '@/lib/links/parseUrl'
import { newSecret } from '../../ground/oneTimeSecrets'
import { badRequest } from '../../ground/refusal'
import { holding } from '../../ground/storage/conditions'
import { recordKind, type Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { findIntegratedAccount } from '../connections/integrators'
import { deliverWebhook } from './deliverWebhook'
import { describeEvent } from './eventPayloads'

export interface Webhook {
  url: string
  events: readonly WebhookEventId[]
  enabled: boolean
  hiddenSecret: string
  secretEnding: string
  consecutiveFailures: number
  /** Since the first of those failures, in milliseconds. */
  failingSince?: number
  disabledReason: OutboundWebhook['disabled_reason']
  /** Of a hook that an automation has subscribed: its grant or API key, and whose that is. Null for the console's. */
  accessId: string | null
  userId?: string
}

export const WEBHOOKS = recordKind<Webhook>('webhook', ['accessId', 'userId'])

/** A delivery that was not taken, until its next try. It is stored, so that a restart costs no receiver an event. */
interface Retry {
  webhookId: string
  payload: object
  dueAt: number
  /** Before the tries after this one. */
  laterWaitsMs: readonly number[]
}

const RETRIES = recordKind<Retry>('webhook-retry')

const SECRET_PURPOSE = 'webhook secret'
const LONGEST_ADDRESS = 2000
const MOST_WEBHOOKS = 50
const RETRY_WAITS_MS = [60_000, 10 * 60_000]
/**
 * An endpoint that has failed this often in a row, and for this long, may have changed hands. A rush of registrations
 * during a short outage is no such sign.
 */
export const FAILURES_UNTIL_RECONNECT = 20
const FAILING_UNTIL_RECONNECT_MS = 24 * 3_600_000

export function needWebAddress(address: string): string {
  const isWeb = /^https?:$/.test(parseUrl(address)?.protocol ?? '')
  if (!isWeb || address.length > LONGEST_ADDRESS)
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
    stored: { hiddenSecret: seals.hide(SECRET_PURPOSE, secret), secretEnding: secret.slice(-4) },
  }
}

export const maskSecret = (ending: string): string => `••••••••${ending}`

export const showWebhook = (webhook: Stored<Webhook>): OutboundWebhook => ({
  id: webhook.id,
  url: webhook.url,
  events: webhook.events,
  enabled: webhook.enabled,
  secret_masked: maskSecret(webhook.secretEnding),
  consecutive_failures: webhook.consecutiveFailures,
  disabled_reason: webhook.disabledReason,
})

/** Stores a webhook, and answers it with its secret. */
export function addWebhook(
  platform: Platform,
  ownerId: string,
  wish: Pick<Webhook, 'url' | 'events' | 'enabled' | 'accessId' | 'userId'>,
): OutboundWebhook {
  const webhooks = platform.records.of(WEBHOOKS)
  if (webhooks.count({ ownerId }) >= MOST_WEBHOOKS)
    throw badRequest('This workspace has too many webhooks. Delete one first.')
  const { secret, stored } = issueSecret(platform)
  const webhook = webhooks.create({
    ...wish,
    ...stored,
    ownerId,
    consecutiveFailures: 0,
    disabledReason: null,
  })
  return { ...showWebhook(webhook), secret }
}

function countOutcome({ records, clock }: Platform, { id, url }: Stored<Webhook>, isTaken: boolean) {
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
}

async function attempt(
  platform: Platform,
  id: string,
  payload: object,
  waitsMs: readonly number[],
  isRetry = false,
) {
  const webhook = platform.records.of(WEBHOOKS).find({ id, enabled: true })
  if (!webhook) return
  const secret = platform.seals.reveal(SECRET_PURPOSE, webhook.hiddenSecret)
  const isTaken = await deliverWebhook(platform, webhook.url, payload, secret)
  if (isTaken || !isRetry) countOutcome(platform, webhook, isTaken)
  const [waitMs, ...laterWaitsMs] = waitsMs
  if (isTaken || waitMs === undefined) return
  const { records, clock } = platform
  const { ownerId } = webhook
  const retry = { ownerId, webhookId: id, payload, dueAt: clock.now() + waitMs, laterWaitsMs }
  retryWhenDue(platform, records.of(RETRIES).create(retry))
}

function retryWhenDue(platform: Platform, { id, webhookId, payload, dueAt, laterWaitsMs }: Stored<Retry>) {
  const { clock, records } = platform
  clock.after(dueAt - clock.now(), () => {
    // Gone with its workspace, perhaps.
    if (records.of(RETRIES).remove(id))
      attempt(platform, webhookId, payload, laterWaitsMs, true).catch(report)
  })
}

const report = (error: unknown) => console.error('A webhook failed:', error)

/** Delivers one event. One that is not taken counts as one failure, and is tried twice more; a test is not. */
export function sendToWebhook(
  platform: Platform,
  id: string,
  event: WebhookEventId | 'test.ping',
  data: object,
) {
  const payload = { event, timestamp: platform.clock.isoNow(), data }
  attempt(platform, id, payload, event === 'test.ping' ? [] : RETRY_WAITS_MS).catch(report)
}

/** Sends each event to the webhooks of its workspace that have subscribed to it. */
export function followEventsForWebhooks(platform: Platform) {
  for (const retry of platform.records.of(RETRIES).list()) retryWhenDue(platform, retry)
  for (const name of WEBHOOK_EVENT_IDS) {
    platform.events.on(name, (event) => {
      const { ownerId } = event
      const subscribed = platform.records
        .of(WEBHOOKS)
        .list({ ownerId, enabled: true, events: holding([name]) })
        .filter(({ userId }) => !userId || findIntegratedAccount(platform, userId) === ownerId)
      if (subscribed.length === 0) return
      const data = describeEvent(platform, event)
      for (const { id } of subscribed) sendToWebhook(platform, id, name, data)
    })
  }
}
