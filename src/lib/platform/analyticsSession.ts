import { readStorageItem, writeStorageItem } from './storage'

const STORAGE_KEY = 'halvoAnalyticsSessionId'

/** Tells this browser from others in counts of visitors; it says nothing of the person. */
export function getAnalyticsSessionId(): string {
  const stored = readStorageItem('localStorage', STORAGE_KEY)
  if (stored) return stored
  const id = `as_${Date.now()}_${Math.random().toString(36).slice(2, 10)}`
  writeStorageItem('localStorage', STORAGE_KEY, id)
  return id
}
