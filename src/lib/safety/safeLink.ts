import { isWebUrl, parseUrl } from '../links/parseUrl'

const CONTACT_SCHEMES = ['mailto:', 'tel:']

/** Undefined on the platform, where a path is no link. */
const ownSite = (): string | undefined => globalThis.location?.href

/**
 * The one check that an address from outside passes before it becomes a link, a frame or a navigation: web
 * addresses, and with `contact` also mail and phone. A path counts as one of this site. Null means: no link.
 */
export function safeLink(address: unknown, { contact = false } = {}): string | null {
  if (typeof address !== 'string') return null
  const text = address.trim()
  const base = text.startsWith('/') ? ownSite() : undefined
  const url = parseUrl(text, base)
  if (!url) return null
  return (contact && CONTACT_SCHEMES.includes(url.protocol)) || isWebUrl(url) ? url.href : null
}
