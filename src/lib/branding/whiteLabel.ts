import { requestJson } from '../api/requestJson'
import { isCustomDomainHost } from '../links/isCustomDomainHost'
import { readStorageItem, removeStorageItem, STORAGE_KEYS, writeStorageItem } from '../platform/storage'
import { normalizeApiBase } from '../settings/apiBase'
import { BUILD_ENV } from '../settings/buildEnv'

/** The brand that an agency runs the application under on its own domain, as the server answers it. */
export interface WhiteLabelBranding {
  isWhiteLabeled?: boolean
  accountId?: string
  appName?: string
  app_name?: string
  logoUrl?: string
  logo_url?: string
  colors?: Record<string, unknown>
  fonts?: { body?: string; heading?: string }
  fontFamily?: string
  font_family?: string
  customCss?: string
  custom_css?: string
  faviconUrl?: string
  favicon_url?: string
  /** Whom the agency's members write to. */
  supportEmail?: string
}

export interface ResolveWhiteLabelOptions {
  /** Ask the server even when the tab remembers an answer. */
  force?: boolean
  timeoutMs?: number
}

/** Of two overlapping requests for a host, only the later one is remembered. */
const latestRequests = new Map<string, number>()

const currentHost = (): string => window.location.hostname.toLowerCase()

const isPlainRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The brand that this tab remembers for the host; null off a custom domain. */
export function readCachedBranding(): WhiteLabelBranding | null {
  if (!isCustomDomainHost()) return null
  const key = STORAGE_KEYS.whiteLabelPrefix + currentHost()
  const cached = readStorageItem('sessionStorage', key)
  if (!cached) return null
  try {
    const branding: unknown = JSON.parse(cached)
    if (isPlainRecord(branding)) return branding
  } catch {
    // Treated like any other entry that is no brand.
  }
  removeStorageItem('sessionStorage', key)
  return null
}

function cacheBranding(host: string, branding: WhiteLabelBranding | null): void {
  const key = STORAGE_KEYS.whiteLabelPrefix + host
  if (branding) writeStorageItem('sessionStorage', key, JSON.stringify(branding))
  else removeStorageItem('sessionStorage', key)
}

async function requestBranding(
  apiBase: string,
  host: string,
  isForced: boolean,
  signal: AbortSignal,
): Promise<WhiteLabelBranding | null> {
  const freshness = isForced ? `&_=${Date.now()}` : ''
  const path = `/users/whitelabel/resolve?hostname=${encodeURIComponent(host)}&v=2${freshness}`
  const call = { base: apiBase, token: null, cache: 'no-store', signal, failsOn: 'status' } as const
  const answer = await requestJson(path, call)
  if (answer.success !== true || !Object.hasOwn(answer, 'data')) {
    throw new Error('Invalid white-label resolve envelope')
  }
  const branding = answer['data']
  if (branding !== null && !isPlainRecord(branding)) throw new Error('Invalid white-label resolve payload')
  return branding
}

/**
 * Asks the API. If that fails, it asks the custom domain's own server, which passes the request on.
 */
async function requestFromEither(host: string, isForced: boolean, signal: AbortSignal) {
  const apiBase = normalizeApiBase(BUILD_ENV.API_URL ?? '')
  try {
    return await requestBranding(apiBase, host, isForced, signal)
  } catch (error) {
    if (apiBase === '/api' || signal.aborted) throw error
    return requestBranding('/api', host, isForced, signal)
  }
}

/** Finds out which brand belongs to this custom domain; null when none does, or off a custom domain. */
export async function resolveWhiteLabel({
  force = false,
  timeoutMs = 5_000,
}: ResolveWhiteLabelOptions = {}): Promise<WhiteLabelBranding | null> {
  if (!isCustomDomainHost()) return null
  const cached = force ? null : readCachedBranding()
  if (cached) return cached

  const host = currentHost()
  const request = (latestRequests.get(host) ?? 0) + 1
  latestRequests.set(host, request)
  const abort = new AbortController()
  const timer = timeoutMs > 0 ? setTimeout(() => abort.abort(), timeoutMs) : undefined
  try {
    const branding = await requestFromEither(host, force, abort.signal)
    if (latestRequests.get(host) === request) cacheBranding(host, branding)
    return branding
  } finally {
    clearTimeout(timer)
  }
}
