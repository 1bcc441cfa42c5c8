import { isWebUrl, parseUrl } from '../links/parseUrl'
import { BUILD_ENV } from '../settings/buildEnv'
import { isUnderDomain, readHostList } from '../settings/hostLists'
import { isOwnLoopbackUrl } from './ownLoopback'

const IMAGE_FILE_NAME = /\.(?:jpe?g|png|gif|webp|svg)(?:\?.*)?$/is
const MAX_INPUT_LENGTH = 4096
const MAX_DECODED_LENGTH = 2048

/** A web address's host. In an app's own scheme, it could be a whole top-level domain. */
function hostOf(address: string): string | undefined {
  const url = parseUrl(address.includes('://') ? address : `https://${address}`)
  return isWebUrl(url) ? url.hostname.toLowerCase() : undefined
}

function allowedHosts(): string[] {
  const pageOrigin = typeof window === 'undefined' ? '' : window.location.origin
  const addresses = [
    ...readHostList(BUILD_ENV.PRODUCT_IMAGE_HOSTS),
    BUILD_ENV.API_URL ?? '',
    BUILD_ENV.BASE_URL ?? '',
    pageOrigin,
    ...readHostList(BUILD_ENV.AVATAR_ALLOWED_HOSTS),
  ]
  return [...addresses.map(hostOf), ...readHostList(BUILD_ENV.IMAGE_STORAGE_DOMAINS)].filter(
    (host) => !!host,
  ) as string[]
}

function decodedLength(url: URL): number {
  const segments = url.pathname.split('/')
  try {
    return url.origin.length + segments.map(decodeURIComponent).join('/').length
  } catch {
    return url.origin.length + url.pathname.length
  }
}

/**
 * The address of a picture that a record names, or null when it must not be shown: only image files on our own
 * hosts and on our storage services are. Records never reach an image element without this.
 */
export function sanitizeImageUrl(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text || text.length > MAX_INPUT_LENGTH || !IMAGE_FILE_NAME.test(text)) return null
  const url = parseUrl(text)
  if (!url || decodedLength(url) > MAX_DECODED_LENGTH) return null
  if (isOwnLoopbackUrl(url)) return url.href
  if (url.protocol !== 'https:') return null
  const host = url.hostname.toLowerCase()
  return allowedHosts().some((allowed) => isUnderDomain(host, allowed)) ? url.href : null
}

interface PicturedRecord {
  logo?: unknown
  avatar_url?: unknown
  avatarUrl?: unknown
}

/** The picture of a user, partner or brand record. */
export function getRecordImageUrl(record: PicturedRecord | null | undefined): string | null {
  return sanitizeImageUrl(record?.logo || record?.avatar_url || record?.avatarUrl)
}
