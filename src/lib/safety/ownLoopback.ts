import { isLoopbackHost } from '@protocol/loopback'
import { parseUrl } from '../links/parseUrl'
import { getPublicAppOrigin } from '../links/publicAppUrl'

/**
 * Whether an address is the platform's while that runs on this very machine, where there is only http. Checks that
 * demand https elsewhere let such an address pass. The page itself may be on an agency's domain.
 */
export function isOwnLoopbackUrl(address: string | URL): boolean {
  const url = parseUrl(String(address), globalThis.location?.href)
  return isLoopbackHost(url?.hostname) && url?.origin === getPublicAppOrigin()
}
