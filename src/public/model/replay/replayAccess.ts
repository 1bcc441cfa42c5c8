import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { fieldsOf } from '../eventFields'

/** With which e-mail address this tab may watch the replay of a webinar. */

const KEY_PREFIX = 'replay-access:'

const listeners = new Set<() => void>()
const notify = () => listeners.forEach((listener) => listener())

export function subscribeReplayAccess(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const readReplayAccessEmail = (webinarId: string): string =>
  readStorageItem('sessionStorage', KEY_PREFIX + webinarId) ?? ''

export function storeReplayAccessEmail(webinarId: string, email: string): void {
  writeStorageItem('sessionStorage', KEY_PREFIX + webinarId, email)
  notify()
}

export function clearReplayAccessEmail(webinarId: string): void {
  removeStorageItem('sessionStorage', KEY_PREFIX + webinarId)
  notify()
}

/** Whether the event was over when somebody registered: the server's word, else what the page thought. */
export function registrationOutcomeEnded(outcome: unknown, fallback = false): boolean {
  const isAnswer = typeof outcome === 'object' && outcome !== null && !Array.isArray(outcome)
  return isAnswer ? Boolean(fieldsOf(outcome).ended) : fallback
}
