import { createHmac } from 'node:crypto'
import { isLoopbackHost } from '@protocol/loopback'
import { text } from '@/lib/language/text'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'
import type { Platform } from '../../platform'
import { REHEARSAL_NOTICE } from '../streaming/destinations'

const TIMEOUT_MS = 10_000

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
