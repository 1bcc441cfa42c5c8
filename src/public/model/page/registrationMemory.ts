import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** Who registered for an event on this device, so that its page knows them again. */
export interface RememberedRegistration {
  email: string
  name: string
  /** ISO time. */
  registeredAt: string
}

const KEY_PREFIX = 'halvo:reg:v1:'

export function rememberRegistration(webinarId: string, email: string, name: string): void {
  const record: RememberedRegistration = { email, name, registeredAt: new Date().toISOString() }
  writeStorageItem('localStorage', KEY_PREFIX + webinarId, JSON.stringify(record))
}

function parseRegistration(source: string): RememberedRegistration | null {
  try {
    const record = JSON.parse(source) as Partial<RememberedRegistration> | null
    return typeof record?.email === 'string' ? (record as RememberedRegistration) : null
  } catch {
    return null
  }
}

export function readRememberedRegistration(webinarId: string): RememberedRegistration | null {
  const stored = readStorageItem('localStorage', KEY_PREFIX + webinarId)
  return stored === null ? null : parseRegistration(stored)
}

export const forgetRegistration = (webinarId: string): void =>
  removeStorageItem('localStorage', KEY_PREFIX + webinarId)
