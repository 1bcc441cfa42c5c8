import { parseJson, isRecord } from '@protocol/fields'
import {
  readStorageItem,
  removeStorageItem,
  writeStorageItem,
  type StorageName,
} from '@/lib/platform/storage'
import type { User } from './user'

const TOKEN_KEY = 'halvo.session.token'
const USER_KEY = 'halvo.session.user'
const REMEMBER_KEY = 'halvo.session.remember'
const RESTORE_SUPPRESSED_KEY = 'halvo.session.restoreSuppressed'

/** What to say when work needs a signed-in user and there is none. */
export const SESSION_REQUIRED_MESSAGE = 'Please sign in to continue.'

export interface RememberOptions {
  readonly remember?: boolean
}

/** Values that no browser store took; they live as long as the page. */
const memory = new Map<string, string>()

function isHeldAfterWriting(storage: StorageName, key: string, value: string): boolean {
  return writeStorageItem(storage, key, value) && readStorageItem(storage, key) === value
}

/**
 * Keeps a value in at most one browser store: the persistent one, else this tab's. True when one of them holds it,
 * so that it survives a navigation.
 */
export function writeAuthStore(key: string, value: string, { persistent = true } = {}): boolean {
  const isPersistent = persistent && isHeldAfterWriting('localStorage', key, value)
  // An older copy in the other store must not outlive this write.
  removeStorageItem(isPersistent ? 'sessionStorage' : 'localStorage', key)
  const isHeld = isPersistent || isHeldAfterWriting('sessionStorage', key, value)
  if (isHeld) memory.delete(key)
  else memory.set(key, value)
  return isHeld
}

function readAuthStore(key: string): string {
  return (
    memory.get(key) ?? readStorageItem('localStorage', key) ?? readStorageItem('sessionStorage', key) ?? ''
  )
}

function removeFromAuthStore(key: string): void {
  memory.delete(key)
  removeStorageItem('localStorage', key)
  removeStorageItem('sessionStorage', key)
}

/** What this page has in place of the stored session, which is somebody else's. */
let ownToken: string | null = null

/**
 * Keeps the stored session from this page until `releaseOwnToken`. A meeting goes on with its own
 * token. A page that waits for its user has none.
 */
export function holdOwnToken(token: string): void {
  ownToken = token
}

export function releaseOwnToken(): void {
  ownToken = null
}

/** The current session token; empty when signed out. */
export function getAuthToken(): string {
  return ownToken ?? readAuthStore(TOKEN_KEY)
}

/** Whether this page signed out and has not signed in again. */
let isSignedOut = false

export const isSignedOutHere = (): boolean => isSignedOut

export function markSignedOut(): void {
  isSignedOut = true
}

/** Stores the token of a sign-in; true when it survives a navigation. */
export function setAuthToken(token: string, { remember = true }: RememberOptions = {}): boolean {
  isSignedOut = false
  releaseOwnToken()
  removeFromAuthStore(RESTORE_SUPPRESSED_KEY)
  return writeAuthStore(TOKEN_KEY, token, { persistent: remember })
}

/** Keeps the signed-in user's record beside the token; true when it survives a navigation. */
export function setUser(user: User, { remember = true }: RememberOptions = {}): boolean {
  return writeAuthStore(USER_KEY, JSON.stringify(user), { persistent: remember })
}

/** The user record of the last sign-in, or null. */
export function getStoredUser(): User | null {
  const user = parseJson(readAuthStore(USER_KEY))
  return isRecord(user) ? (user as unknown as User) : null
}

/** Whether another tab has taken the shared sign-in out of the browser's store. */
export const isSignInRemoval = ({ key, newValue }: StorageEvent): boolean =>
  key === TOKEN_KEY && newValue === null

/** Forgets token and user in every store. Beside a page's own token, the stored session is somebody else's and stays. */
export function clearAuthStore(): void {
  if (ownToken !== null) return releaseOwnToken()
  removeFromAuthStore(TOKEN_KEY)
  removeFromAuthStore(USER_KEY)
}

/** Forgets the sign-in that only this tab has: the one that the browser's tabs share takes its place. */
export function forgetTabSignIn(): void {
  for (const key of [TOKEN_KEY, USER_KEY]) {
    memory.delete(key)
    removeStorageItem('sessionStorage', key)
  }
}

/** The user id that a token names; empty when it names none. */
export function getTokenUserId(token: string = getAuthToken()): string {
  try {
    const payload = (token.split('.')[1] ?? '').replaceAll('-', '+').replaceAll('_', '/')
    const bytes = Uint8Array.from(atob(payload), (character) => character.charCodeAt(0))
    const claims = JSON.parse(new TextDecoder().decode(bytes)) as { userId?: unknown } | null
    return typeof claims?.userId === 'string' ? claims.userId : ''
  } catch {
    return ''
  }
}

/** The user whom this page shows; empty while nobody is signed in. */
let shownUserId = ''

export function setShownUserId(userId: string): void {
  shownUserId = userId
}

/**
 * True while the stored token belongs to another user than the one this page shows: somebody switched accounts in
 * another tab. Work that needs the session is then refused until the page is loaded again.
 */
export function isAuthSessionBlocked(): boolean {
  const tokenUserId = getTokenUserId()
  return shownUserId !== '' && tokenUserId !== '' && tokenUserId !== shownUserId
}

/** Whether this request would write into an account other than the one that the page shows. */
export function isWriteForOtherAccount(method: string, token: string | null): boolean {
  return !/^(GET|HEAD)$/i.test(method) && token === getAuthToken() && isAuthSessionBlocked()
}

/** Whether the sign-in is known to survive a restart, so that nobody needs to ask the durable cookie. */
export function isDurableSessionConfirmed(): boolean {
  const token = getAuthToken()
  return token !== '' && readStorageItem('localStorage', TOKEN_KEY) === token
}

function takesWrites(storage: StorageName): boolean {
  const isTaken = isHeldAfterWriting(storage, 'halvo.session.probe', '1')
  removeStorageItem(storage, 'halvo.session.probe')
  return isTaken
}

/** Whether this browser lets the page keep a sign-in for this tab only. */
export function isSignInConfinedToTab(): boolean {
  return !takesWrites('localStorage') && takesWrites('sessionStorage')
}

/** The last saved answer to "Remember me"; on until somebody switched it off. */
export function getSavedRememberChoice(): boolean {
  return !isSignInConfinedToTab() && readStorageItem('localStorage', REMEMBER_KEY) !== '0'
}

export function saveRememberChoice(remember: boolean): void {
  writeStorageItem('localStorage', REMEMBER_KEY, remember ? '1' : '0')
}

/** True after a sign-out: the durable cookie must not bring the session back. */
export function isRestoreSuppressed(): boolean {
  return readAuthStore(RESTORE_SUPPRESSED_KEY) !== ''
}

/** Keeps every tab from restoring the session until the next sign-in. */
export function suppressRestore(): void {
  writeAuthStore(RESTORE_SUPPRESSED_KEY, '1')
}
