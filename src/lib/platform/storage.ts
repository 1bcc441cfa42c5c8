import { recordOf, type AnyRecord, parseJson } from '@protocol/fields'

export type StorageName = 'localStorage' | 'sessionStorage'

/**
 * The keys that several areas read, so that they cannot drift apart. A key of one module alone stands in that
 * module. All begin with "halvo".
 */
export const STORAGE_KEYS = {
  /** localStorage: the interface language chosen last on this device. */
  interfaceLocale: 'halvo.uiLocale',
  /** sessionStorage: "true" once this tab has passed a prejoin screen, until it leaves that room. */
  prejoinComplete: 'halvo-prejoin-complete',
  /** sessionStorage: the room that this tab leads into without another prejoin screen. */
  prejoinCompletion: 'halvo-prejoin-completion',
  /** sessionStorage, followed by a room's path: who this tab was in it a moment ago. */
  rejoinPrefix: 'halvo-rejoin:',
  /** sessionStorage: the id of this tab's last user; empty once they have signed out. */
  lastUser: 'halvo.session.lastUser',
  /** sessionStorage: the links that have started the phone app, and were followed. */
  followedLaunchLinks: 'halvo.consumedNativeLaunchUrls',
  /** sessionStorage, followed by the host name: the brand of a customer's domain. */
  whiteLabelPrefix: 'halvo:white-label:v2:',
} as const

/**
 * What this tab wanted to keep although the browser refuses its storage. It lives as long as the page:
 * pages hand each other much by session storage, such as the password that somebody has given for a room.
 */
const heldForTab = new Map<string, string>()

/** Reads a stored text; null when there is none or when the browser refuses its storage. */
export function readStorageItem(storage: StorageName, key: string): string | null {
  const held = storage === 'sessionStorage' && heldForTab.get(key)
  if (typeof held === 'string') return held
  try {
    return window[storage].getItem(key)
  } catch {
    return null
  }
}

/** Stores a text and says whether the browser took it (private modes and full storage refuse). */
export function writeStorageItem(storage: StorageName, key: string, value: string): boolean {
  try {
    window[storage].setItem(key, value)
    if (storage === 'sessionStorage') heldForTab.delete(key)
    return true
  } catch {
    if (storage === 'sessionStorage') heldForTab.set(key, value)
    return false
  }
}

export function removeStorageItem(storage: StorageName, key: string): void {
  if (storage === 'sessionStorage') heldForTab.delete(key)
  try {
    window[storage].removeItem(key)
  } catch {
    // A storage that cannot be reached holds nothing to remove.
  }
}

function listKeys(storage: StorageName): string[] {
  try {
    const area = window[storage]
    return Array.from({ length: area.length }, (_, index) => area.key(index) ?? '')
  } catch {
    return []
  }
}

/** The keys of a storage that begin with a text. */
export function listStorageKeys(storage: StorageName, prefix: string): string[] {
  const held = storage === 'sessionStorage' ? heldForTab.keys() : []
  return [...new Set([...listKeys(storage), ...held])].filter((key) => key.startsWith(prefix))
}

/** A record that was stored as JSON; one without fields when there is none or when it cannot be read. */
export const readStoredRecord = (storage: StorageName, key: string): AnyRecord =>
  recordOf(parseJson(readStorageItem(storage, key)))
