import { isNativeShellHost } from '../platform/hostKind'
import { chooseApiBase, normalizeApiBase, readFeatureApiOrigin, type PageHost } from './apiBase'
import { BUILD_ENV } from './buildEnv'
import { readHostList } from './hostLists'

/** Session storage keys of visit invites start with this. */
export const VISIT_INVITE_KEY_PREFIX = 'halvo-visit-invite:'

// A wrong feature API stops the page here, before anything is sent anywhere.
readFeatureApiOrigin(BUILD_ENV)

function currentPage(): PageHost | null {
  if (typeof window === 'undefined') return null
  return { hostname: window.location.hostname, isNativeShell: isNativeShellHost() }
}

/** The API base for an address. Pages on staging, under test or on this machine have their own. */
function resolveApiBase(base = '/api'): string {
  return chooseApiBase(base || '/api', BUILD_ENV, currentPage())
}

export function resolveApiBaseFrom(...candidates: readonly (string | null | undefined)[]): string {
  return resolveApiBase(candidates.find(Boolean) ?? '/api')
}

export function isStagingWebHost(host: string): boolean {
  return readHostList(BUILD_ENV.STAGING_WEB_HOSTS).includes(host.trim().toLowerCase())
}

export function isStagingApiHost(host: string): boolean {
  return readHostList(BUILD_ENV.STAGING_API_HOSTS).includes(host.trim().toLowerCase())
}

/** What `apiRequest` puts in front of every path; ends in "/api". */
export const API_BASE_URL = resolveApiBase(BUILD_ENV.API_URL)

/** The application's configuration, fixed for the life of the page. */
export const appParams = {
  apiUrl: API_BASE_URL,
  /** The API base without the rules for hosts, for requests about the session itself. */
  authSessionApiUrl: normalizeApiBase(BUILD_ENV.API_URL ?? ''),
  deploymentEnvironment: BUILD_ENV.HALVO_HOSTING_ENV ?? '',
  studioTesters: BUILD_ENV.STUDIO_TESTERS === '1',
  studioSignupDisabled: BUILD_ENV.STUDIO_SIGNUP_DISABLED === '1',
  studioPasswordResetNotice: BUILD_ENV.STUDIO_PASSWORD_RESET_NOTICE === '1',
  agoraAppId: BUILD_ENV.AGORA_APP_ID ?? '',
  agoraChatAppKey: BUILD_ENV.AGORA_CHAT_APP_KEY ?? '',
  stripePublicKey: BUILD_ENV.STRIPE_PUBLIC_KEY ?? '',
  signupUrl: BUILD_ENV.SIGNUP_URL ?? '',
  supportPortalUrl: (BUILD_ENV.SUPPORT_PORTAL_URL ?? '').trim().replace(/\/+$/, ''),
} as const

export type AppParams = typeof appParams

function takeResetToken(): string {
  if (typeof window === 'undefined' || !/^\/resetpassword\/?$/i.test(window.location.pathname)) return ''
  const page = window as Window & { __takePasswordResetToken?: () => unknown }
  const token = page.__takePasswordResetToken?.()
  return typeof token === 'string' ? token : ''
}

// The boot script took the token out of the address and gives it away once. It stays in memory only.
let capturedResetToken = takeResetToken()

export function getCapturedResetToken(): string {
  return capturedResetToken
}

export function clearCapturedResetToken(): void {
  capturedResetToken = ''
}
