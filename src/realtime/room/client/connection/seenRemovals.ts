import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** sessionStorage, followed by the meeting id: removals from the room that this tab has shown. */
const KEY_PREFIX = 'halvo-seen-removals:'
const MAX_IDS = 20

export function listSeenRemovals(meetingId: string): string[] {
  return (readStorageItem('sessionStorage', KEY_PREFIX + meetingId) ?? '').split(',').filter(Boolean)
}

/** Notes that this tab has shown a removal. The room repeats it until the page reports that. */
export function noteSeenRemoval(meetingId: string, removalId: string | undefined): void {
  if (!removalId) return
  const ids = new Set([...listSeenRemovals(meetingId), removalId])
  writeStorageItem('sessionStorage', KEY_PREFIX + meetingId, [...ids].slice(-MAX_IDS).join(','))
}
