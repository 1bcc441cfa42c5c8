import { parseUrl } from './parseUrl'

const REPEATED_SCHEME = /^(https?:\/\/)(?:\s*https?:\/\/)+/i
const WEB_SCHEME = /^https?:\/\//i
const OTHER_SCHEME = /^[a-z][\d+.a-z-]*:(?!\d)/i
const UNSAFE_TEXT = /[\s"<>\\^`{|}\p{Cc}]/u

const HOST = /^[\p{L}\p{N}](?:[\p{L}\p{N}._-]*[\p{L}\p{N}])?\.?(?::\d{1,5})?$/u
const IPV6_HOST = /^\[[\d.:a-f]+\](?::\d{1,5})?$/i
const DOMAIN = /\.\p{L}[\p{L}\p{N}-]*\.?(?::\d+)?$/u

const hostOf = (address: string) => address.split(/[#/?]/, 1)[0] ?? ''

function withScheme(text: string): string | null {
  if (WEB_SCHEME.test(text)) {
    const rest = text.replace(WEB_SCHEME, '')
    const host = hostOf(rest)
    return HOST.test(host) || IPV6_HOST.test(host) ? `https://${rest}` : null
  }
  const host = hostOf(text)
  const isAddress = !OTHER_SCHEME.test(text) && HOST.test(host) && DOMAIN.test(host)
  return isAddress ? `https://${text}` : null
}

/** A typed address as that of a public page, always https; empty when it cannot be one. */
export function normalizePublicHttpsUrl(address: unknown): string {
  const text = (typeof address === 'string' ? address : '').trim().replace(REPEATED_SCHEME, '$1')
  if (!text || text.startsWith('//') || UNSAFE_TEXT.test(text)) return ''
  const url = parseUrl(withScheme(text) ?? '')
  const isPublic = url?.protocol === 'https:' && !url.username && !url.password && url.hostname !== ''
  return isPublic ? url.href : ''
}
