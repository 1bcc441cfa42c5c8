import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import type { Room } from '../Room'

const KEY_PREFIX = 'launched-session:'

/**
 * The scheduled session for which a host has come now. A page that is loaded anew, or comes back, still has its address:
 * the room may hold something else by then, and stays with that.
 */
export function launchOf({ inputs: { meetingId, launchScheduledMeetingId: id } }: Room): string | null {
  const launched = readStorageItem('sessionStorage', KEY_PREFIX + meetingId)
  return id && id !== launched ? id : null
}

/** The room has let this tab in: it has come for its session, and for none before. */
export function noteLaunch({ inputs: { meetingId, launchScheduledMeetingId: id } }: Room) {
  if (id) writeStorageItem('sessionStorage', KEY_PREFIX + meetingId, id)
  else removeStorageItem('sessionStorage', KEY_PREFIX + meetingId)
}
