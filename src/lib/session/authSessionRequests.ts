import { isWebUrl } from '@/lib/links/parseUrl'
import { isNativeShellHost } from '@/lib/platform/hostKind'
import { chooseApiBase, normalizeApiBase } from '@/lib/settings/apiBase'
import { appParams } from '@/lib/settings/appParams'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { isRestoreSuppressed, suppressRestore } from './tokenStore'

/** Requests about the session go where the durable cookie works: not always to `API_BASE_URL`. */
export interface AuthSessionOptions {
  readonly fallbackApiUrl?: string
  readonly deploymentEnvironment?: string
  readonly location?: Pick<Location, 'hostname' | 'href' | 'protocol'>
  readonly nativeRuntime?: boolean
}

const RESTORE_TIMEOUT_MS = 5_000
const CLEAR_TIMEOUT_MS = 4_000

type Page = Required<Pick<AuthSessionOptions, 'location'>>['location']

function webPageOf({ location, nativeRuntime }: AuthSessionOptions): Page | null {
  const page = location ?? (typeof window === 'undefined' ? undefined : window.location)
  if (!page || (nativeRuntime ?? isNativeShellHost())) return null
  return isWebUrl(page) ? page : null
}

const IP_ADDRESS = /^[\d.]+$|:/

/** The domain that shares its cookies: "app.halvo.example" and "api.halvo.example" are one site. */
function siteOf(hostname: string): string {
  return IP_ADDRESS.test(hostname) ? hostname : hostname.split('.').slice(-2).join('.')
}

function isFirstParty(apiBase: string, page: Page): boolean {
  return siteOf(new URL(apiBase, page.href).hostname) === siteOf(page.hostname)
}

/** The API base for requests about the session, without a "/" at its end. */
export function resolveAuthSessionApiBase(options: AuthSessionOptions = {}): string {
  const base = normalizeApiBase(options.fallbackApiUrl ?? appParams.authSessionApiUrl)
  const page = webPageOf(options)
  if (!page) return base
  const settings = {
    ...BUILD_ENV,
    HALVO_HOSTING_ENV: options.deploymentEnvironment ?? appParams.deploymentEnvironment,
  }
  const chosen = chooseApiBase(base, settings, { hostname: page.hostname, isNativeShell: false })
  // On a customer's own domain, the browser would treat our cookie as a third party's. So the
  // page's own server passes the request on.
  return chosen !== base || isFirstParty(base, page) ? chosen : '/api'
}

/** The address of a request about the session; the path has no "/" at its start ("auth/login"). */
export function buildAuthSessionUrl(path: string, options: AuthSessionOptions = {}): string {
  return `${resolveAuthSessionApiBase(options)}/${path}`
}

/** Cookies go along only where the durable cookie can be used. */
export function getAuthSessionCredentials(options: AuthSessionOptions = {}): 'include' | 'omit' {
  const page = webPageOf(options)
  return page && isFirstParty(resolveAuthSessionApiBase(options), page) ? 'include' : 'omit'
}

/** Address and credentials mode for a request about the session of this page. */
function getAuthSessionRequest(path: string): { url: string; credentials: 'include' | 'omit' } {
  return { url: buildAuthSessionUrl(path), credentials: getAuthSessionCredentials() }
}

interface CookieRequestOptions {
  readonly fetchImpl?: typeof fetch
  readonly timeoutMs?: number
}

function timeLimit(timeoutMs: number | undefined, usualMs: number): AbortSignal {
  return AbortSignal.timeout(Number.isFinite(timeoutMs) ? Math.max(1, timeoutMs ?? usualMs) : usualMs)
}

/** Asks the durable cookie for the session token; null when there is no session to restore. Never rejects. */
export async function restoreTokenFromCookie({
  fetchImpl = fetch,
  timeoutMs,
}: CookieRequestOptions = {}): Promise<string | null> {
  if (isRestoreSuppressed()) return null
  const { url, credentials } = getAuthSessionRequest('auth/restore-token')
  if (credentials === 'omit') return null
  try {
    const signal = timeLimit(timeoutMs, RESTORE_TIMEOUT_MS)
    const response = await fetchImpl(url, { credentials, cache: 'no-store', signal })
    const answer = response.ok ? ((await response.json()) as { success?: unknown; token?: unknown }) : null
    // A sign-out that happened meanwhile wins over the restored session.
    if (isRestoreSuppressed() || answer?.success !== true) return null
    return typeof answer.token === 'string' && answer.token ? answer.token : null
  } catch {
    return null
  }
}

interface ClearCookieOptions extends CookieRequestOptions {
  readonly authToken?: string | null
  /** Also ends the session on the server. */
  readonly signOut?: boolean
}

/**
 * Clears the durable cookie and keeps every tab from restoring the session with it. False means that the cookie may
 * still be set. Never rejects.
 */
export async function clearTokenCookie({
  fetchImpl = fetch,
  timeoutMs,
  authToken = null,
  signOut = false,
}: ClearCookieOptions = {}): Promise<boolean> {
  suppressRestore()
  const { url, credentials } = getAuthSessionRequest('auth/clear-token')
  if (credentials === 'omit' && !authToken) return true
  try {
    const response = await fetchImpl(signOut ? `${url}?reason=signed-out` : url, {
      method: 'POST',
      credentials,
      // The page often leaves for the sign-in page right after this.
      keepalive: true,
      headers: authToken ? { Authorization: `Bearer ${authToken}` } : {},
      signal: timeLimit(timeoutMs, CLEAR_TIMEOUT_MS),
    })
    return response.ok
  } catch {
    return false
  }
}
