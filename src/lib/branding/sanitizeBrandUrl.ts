import { isWebUrl, parseUrl } from '../links/parseUrl'

const SITE = 'https://brand.invalid'

/**
 * The address of a brand's picture: a path on this site, unchanged, or an absolute web address. Empty for the rest.
 * A path is resolved first, because "/\host" and "/<tab>/host" read as paths and lead to another site.
 */
export function sanitizeBrandUrl(value: unknown): string {
  if (typeof value !== 'string' || !value) return ''
  if (value.startsWith('/')) return parseUrl(value, SITE)?.origin === SITE ? value : ''
  const url = parseUrl(value)
  return isWebUrl(url) ? url.href : ''
}
