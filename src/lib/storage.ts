export type StorageName = 'localStorage' | 'sessionStorage'

/** Reads a stored text; null when there is none or when the browser refuses its storage. */
export function readStorageItem(storage: StorageName, key: string): string | null {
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
    return true
  } catch {
    return false
  }
}

export function removeStorageItem(storage: StorageName, key: string): void {
  try {
    window[storage].removeItem(key)
  } catch {
    // A storage that cannot be reached holds nothing to remove.
  }
}
