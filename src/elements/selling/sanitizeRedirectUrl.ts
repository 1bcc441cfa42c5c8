import { trimmedTextOf } from '@protocol/fields'
import { isWebUrl, parseUrl } from '@/lib/links/parseUrl'

const HAS_SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i
const IS_RELATIVE = /^(?:\.{0,2}\/|[?#])/
const IS_HOST = /\.|^localhost$|^[a-z0-9-]+:\d+$|^\[[0-9a-f:]+\](?::\d+)?$/i

function ifWebAddress(address: string): string | null {
  const url = parseUrl(address)
  return isWebUrl(url) && !url.username && !url.password ? address : null
}

function ifSameOrigin(address: string): string | null {
  const page = parseUrl(typeof location === 'undefined' ? 'https://localhost' : location.origin)
  const url = page && parseUrl(address, page.href)
  // The desktop shell's scheme has no origin that could be compared.
  return url && url.protocol === page.protocol && url.host === page.host ? address : null
}

/** An address that a host typed, as a viewer may be sent to it; null for one that must not be followed. */
export function sanitizeRedirectUrl(value: unknown): string | null {
  const address = trimmedTextOf(value)
  if (!address || /[\t\n\r\\]|^\/\//.test(address)) return null
  if (HAS_SCHEME.test(address)) return ifWebAddress(address)
  if (IS_RELATIVE.test(address)) return ifSameOrigin(address)
  const [start = ''] = address.split(/[/?#]/, 1)
  return IS_HOST.test(start) ? ifWebAddress(`https://${address}`) : ifSameOrigin(address)
}
