import { createHmac } from 'node:crypto'
import { HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { isLoopbackHost } from '@protocol/loopback'
import { text } from '@/lib/language/text'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import { limitAtOnce } from '../../ground/fairQueue'
import type { Platform } from '../../platform'
import { REHEARSAL_NOTICE } from '../streaming/destinations'

const TIMEOUT_MS = 10_000
const REQUESTS_AT_ONCE = 5

/** The waits before further tries of what a receiver has not taken: it may be down for some hours. */
export const RETRY_WAITS_MS: readonly number[] = [
  MINUTE_MS,
  10 * MINUTE_MS,
  HOUR_MS,
  6 * HOUR_MS,
  18 * HOUR_MS,
]

/**
 * Returns a function that lets a receiver get only a few requests at the same time. Otherwise an import
 * of thousands of people would open as many connections to it. One receiver's wait delays no other.
 */
export function openReceivers() {
  const receivers = new Map<string, { runInTurn: ReturnType<typeof limitAtOnce>; users: number }>()
  return async <Result>(name: string, post: () => Promise<Result>): Promise<Result> => {
    const receiver = receivers.get(name) ?? { runInTurn: limitAtOnce(REQUESTS_AT_ONCE), users: 0 }
    receivers.set(name, receiver)
    receiver.users += 1
    try {
      return await receiver.runInTurn(null, post)
    } finally {
      receiver.users -= 1
      if (receiver.users === 0) receivers.delete(name)
    }
  }
}

type Reach = Pick<Platform, 'hasLocalWebhooks'>

/** Whether webhooks to an address are posted at all. */
const isInReach = ({ hasLocalWebhooks }: Reach, address: string): boolean =>
  hasLocalWebhooks && isLoopbackHost(parseUrl(address)?.hostname)

/** Tells hosts where their webhooks are sent, or why one doesn't arrive. */
export const reachNotice = ({ hasLocalWebhooks }: Reach): string =>
  hasLocalWebhooks
    ? text('This installation sends webhooks only to receivers on its own machine.')
    : REHEARSAL_NOTICE

/** The notice for a webhook that does not arrive; empty for one that is posted. */
export const noticeOf = (reach: Reach, address: string): string =>
  isInReach(reach, address) ? '' : reachNotice(reach)

/**
 * Posts a record to a host's address, and returns whether it was accepted. With a secret, the
 * request is signed.
 * Nothing leaves this machine, and its own ports are only called if a setting allows it. Everything
 * else is stored in the outbox. Only "localhost" is looked up, and redirects aren't followed, so
 * that no address can lead to another port.
 */
export async function deliverWebhook(
  { origin, outbox, hasLocalWebhooks }: Pick<Platform, 'origin' | 'outbox' | 'hasLocalWebhooks'>,
  address: string,
  payload: object,
  secret?: string,
) {
  const url = parseUrl(address)
  if (!isWebUrl(url)) return false
  const body = JSON.stringify(payload, null, 2)
  if (!isInReach({ hasLocalWebhooks }, address)) {
    // The rest of such an address is often its secret.
    outbox.send({ channel: 'webhook', to: url.host, subject: 'Webhook', text: body })
    return true
  }
  if (url.port === parseUrl(origin)?.port) return false
  const answer = await fetch(url, {
    method: 'POST',
    body,
    headers: {
      'content-type': 'application/json',
      ...(secret && { 'X-Halvo-Signature': createHmac('sha256', secret).update(body).digest('hex') }),
    },
    redirect: 'error',
    signal: AbortSignal.timeout(TIMEOUT_MS),
  }).catch(() => null)
  await answer?.body?.cancel()
  return answer?.ok === true
}
