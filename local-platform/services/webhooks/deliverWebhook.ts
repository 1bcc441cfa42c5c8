import { createHmac } from 'node:crypto'
import { parseUrl } from '@/lib/links/parseUrl'
import type { Platform } from '../../platform'

const TIMEOUT_MS = 10_000
const LOOPBACK = /^(?:localhost|127\.0\.0\.1|\[::1\])$/

/**
 * Posts a record to a host's address, and answers whether it was taken. With a secret, the request is signed. Nothing
 * leaves the machine, and only a setting opens its own ports: what is meant for any other address is kept in the
 * outbox. No name but "localhost" is looked up, and no redirect followed, so that none leads to a port in disguise.
 */
export async function deliverWebhook(
  { origin, outbox, hasLocalWebhooks }: Pick<Platform, 'origin' | 'outbox' | 'hasLocalWebhooks'>,
  address: string,
  payload: object,
  secret?: string,
) {
  const url = parseUrl(address)
  if (!url || !/^https?:$/.test(url.protocol)) return false
  const body = JSON.stringify(payload, null, 2)
  if (!hasLocalWebhooks || !LOOPBACK.test(url.hostname)) {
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
