import { isLoopbackHost } from '@protocol/loopback'
import { API_BASE_URL } from '../settings/appParams'
import { BUILD_ENV } from '../settings/buildEnv'
import { isUnderDomain } from '../settings/hostLists'
import { parseUrl } from './parseUrl'

const SIGNATURE_FIELDS = ['halvo_media_exp', 'halvo_media_sig']

function isInMediaBucket({ hostname, pathname }: URL): boolean {
  const bucket = BUILD_ENV.MEDIA_BUCKET?.toLowerCase()
  if (!bucket) return false
  if (/^s3[.-]/.test(hostname)) return /^\/+([^/]+)\//.exec(pathname)?.[1]?.toLowerCase() === bucket
  return hostname.startsWith(`${bucket}.s3.`) || hostname.startsWith(`${bucket}.s3-`)
}

/** Whether an address names a file of the platform's own storage, which pages fetch through the API. */
function isSignedMediaUrl(address: string): boolean {
  const url = /^https?:\/\//i.test(address) ? parseUrl(address) : null
  if (!url || !isUnderDomain(url.hostname, 'amazonaws.com') || !url.hostname.includes('s3')) return false
  return SIGNATURE_FIELDS.every((field) => url.searchParams.has(field)) || isInMediaBucket(url)
}

/** Where to fetch a file. The signature travels in `mediaProxyHeaders`, so that it stays out of logs. */
export function toMediaProxyUrl(address: string): string {
  if (!isSignedMediaUrl(address)) return address
  return `${API_BASE_URL}/media/file?ref=${encodeURIComponent(address.replace(/[?#].*$/s, ''))}`
}

export function mediaProxyHeaders(address: string): Record<string, string> {
  const query = isSignedMediaUrl(address) ? parseUrl(address)?.search.slice(1) : ''
  return query ? { Authorization: `HalvoMedia ${query}` } : {}
}

/** The address with https in place of http; a server on this machine has only http. */
export function forceSecureUrl(address: string): string {
  const isLocal = isLoopbackHost(parseUrl(address)?.hostname)
  return isLocal ? address : address.replace(/^http:\/\//, 'https://')
}

/** An address without its signature: two with the same identity are the same file. */
export function mediaUrlIdentity(address: string): string {
  const url = address ? parseUrl(address, globalThis.location?.origin) : null
  if (!url) return address
  for (const field of SIGNATURE_FIELDS) url.searchParams.delete(field)
  return url.href
}
