import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** What the exit page knows of whoever was in a room: their name, for its feedback form. */

const KEY_PREFIX = 'halvo-exit-feedback-name:'

export function rememberExitFeedbackName(roomKey: string, name: string | null | undefined): void {
  if (!roomKey.trim()) return
  if (name?.trim()) writeStorageItem('sessionStorage', KEY_PREFIX + roomKey, name)
  else clearExitFeedbackName(roomKey)
}

export const getExitFeedbackName = (roomKey: string): string =>
  (roomKey.trim() && readStorageItem('sessionStorage', KEY_PREFIX + roomKey)?.trim()) || ''

/** Whether a clinic's patient has left a room in this tab. The next one may be at the same tablet. */
const PATIENT_KEY_PREFIX = 'halvo-exit-patient:'
export const rememberExitOfPatient = (roomKey: string): void =>
  void writeStorageItem('sessionStorage', PATIENT_KEY_PREFIX + roomKey, '1')
export const wasExitOfPatient = (roomKey: string): boolean =>
  readStorageItem('sessionStorage', PATIENT_KEY_PREFIX + roomKey) !== null

export const clearExitFeedbackName = (roomKey: string): void =>
  removeStorageItem('sessionStorage', KEY_PREFIX + roomKey)
