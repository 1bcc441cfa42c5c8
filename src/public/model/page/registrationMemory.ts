/*
 * Keeps one registration per webinar in localStorage, where it outlasts the tab; a new one for the
 * same webinar replaces the old.
 */
import { removeStorageItem, writeStorageItem, readStoredRecord } from '@/lib/platform/storage'

/** Who registered for an event on this device, so that its page knows them again. */
export interface RememberedRegistration {
  email: string
  name: string
  /** ISO time. */
  registeredAt: string
}

/**
 * Entries are found only under this exact prefix, so changing it makes devices forget earlier
 * registrations.
 */
const KEY_PREFIX = 'halvo:reg:v1:'

export function rememberRegistration(webinarId: string, email: string, name: string): void {
  const record: RememberedRegistration = { email, name, registeredAt: new Date().toISOString() }
  writeStorageItem('localStorage', KEY_PREFIX + webinarId, JSON.stringify(record))
}

export function readRememberedRegistration(webinarId: string): RememberedRegistration | null {
  const record = readStoredRecord('localStorage', KEY_PREFIX + webinarId)
  // The email alone decides whether a record counts; the other members are passed on as stored.
  return typeof record.email === 'string' ? (record as unknown as RememberedRegistration) : null
}

export const forgetRegistration = (webinarId: string): void =>
  removeStorageItem('localStorage', KEY_PREFIX + webinarId)
