import { parseUrl } from '../links/parseUrl'

const LOOPBACK_HOSTS = new Set(['localhost', '127.0.0.1', '::1', '[::1]'])

export function isLoopbackHost(host: string): boolean {
  return LOOPBACK_HOSTS.has(host.trim().toLowerCase())
}

/**
 * Whether an address is this very page's server on this very machine, where there is only http. Checks that
 * demand https elsewhere let such an address pass.
 */
export function isOwnLoopbackUrl(address: string | URL): boolean {
  if (typeof window === 'undefined' || !isLoopbackHost(window.location.hostname)) return false
  return parseUrl(String(address), window.location.href)?.origin === window.location.origin
}
