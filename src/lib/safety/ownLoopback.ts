import { isLoopbackHost } from '@protocol/loopback'
import { parseUrl } from '../links/parseUrl'

/**
 * Whether an address is this very page's server on this very machine, where there is only http. Checks that
 * demand https elsewhere let such an address pass.
 */
export function isOwnLoopbackUrl(address: string | URL): boolean {
  if (typeof window === 'undefined' || !isLoopbackHost(window.location.hostname)) return false
  return parseUrl(String(address), window.location.href)?.origin === window.location.origin
}
