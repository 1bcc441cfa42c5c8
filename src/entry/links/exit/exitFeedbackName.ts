import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** Under which name somebody was in a room, for the feedback form of the exit page. */

const KEY_PREFIX = 'halvo-exit-feedback-name:'

export function rememberExitFeedbackName(roomKey: string, name: string | null | undefined): void {
  if (!roomKey.trim()) return
  if (name?.trim()) writeStorageItem('sessionStorage', KEY_PREFIX + roomKey, name)
  else clearExitFeedbackName(roomKey)
}

export const getExitFeedbackName = (roomKey: string): string =>
  (roomKey.trim() && readStorageItem('sessionStorage', KEY_PREFIX + roomKey)?.trim()) || ''

export const clearExitFeedbackName = (roomKey: string): void =>
  removeStorageItem('sessionStorage', KEY_PREFIX + roomKey)
