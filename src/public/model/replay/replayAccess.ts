import { createSignal } from '@/lib/live/Live'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { fieldsOf } from '../eventFields'

/** With which email address this tab may watch the replay of a webinar. */

const KEY_PREFIX = 'replay-access:'

const changed = createSignal()

export const subscribeReplayAccess = changed.subscribe

export const readReplayAccessEmail = (webinarId: string): string =>
  readStorageItem('sessionStorage', KEY_PREFIX + webinarId) ?? ''

export function storeReplayAccessEmail(webinarId: string, email: string): void {
  writeStorageItem('sessionStorage', KEY_PREFIX + webinarId, email)
  changed.emit()
}

export function clearReplayAccessEmail(webinarId: string): void {
  removeStorageItem('sessionStorage', KEY_PREFIX + webinarId)
  changed.emit()
}

/** Whether the event was over at the registration: as the server says, else as the page knew. */
export function registrationOutcomeEnded(outcome: unknown, fallback = false): boolean {
  const isAnswer = typeof outcome === 'object' && outcome !== null && !Array.isArray(outcome)
  return isAnswer ? Boolean(fieldsOf(outcome).ended) : fallback
}
