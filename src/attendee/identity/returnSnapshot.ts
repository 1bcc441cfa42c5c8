import { numberOf, recordOf } from '@protocol/fields'
import {
  listStorageKeys,
  readStorageItem,
  readStoredRecord,
  removeStorageItem,
  writeStorageItem,
} from '@/lib/platform/storage'
import { LIVE_GRANT_KEY_PREFIX, ROOM_PASSWORD_KEY_PREFIX } from '@/realtime/room/credentials/entryKeys'
import {
  admissionKeyPrefix,
  prejoinCompleteKey,
  prejoinNameKey,
  RETURN_KEY_PREFIX,
  viewerSessionKey,
} from './viewerKeys'

/** A tab that was closed by mistake finds its seat again: what it knew of the room waits in local storage for a moment. */

const VIEWER_RETURN_MAX_AGE_MS = 55_000

function isViewerReturnKey(key: string, roomId: string, webinarId: string): boolean {
  const prejoin = [roomId, webinarId].flatMap((id) => [prejoinCompleteKey(id), prejoinNameKey(id)])
  return (
    [viewerSessionKey(roomId), ROOM_PASSWORD_KEY_PREFIX + roomId, ...prejoin].includes(key) ||
    [`${LIVE_GRANT_KEY_PREFIX}${roomId}:`, admissionKeyPrefix(roomId)].some((start) => key.startsWith(start))
  )
}

const isStale = (at: unknown) => Date.now() - numberOf(at) >= VIEWER_RETURN_MAX_AGE_MS

export function saveViewerReturnSnapshot(roomId: string, webinarId: string): void {
  const keys = listStorageKeys('sessionStorage', '').filter((key) =>
    isViewerReturnKey(key, roomId, webinarId),
  )
  if (!keys.includes(viewerSessionKey(roomId))) return
  const entries = Object.fromEntries(keys.map((key) => [key, readStorageItem('sessionStorage', key)]))
  writeStorageItem('localStorage', RETURN_KEY_PREFIX + roomId, JSON.stringify({ at: Date.now(), entries }))
}

export const dropViewerReturnSnapshot = (roomId: string): void =>
  removeStorageItem('localStorage', RETURN_KEY_PREFIX + roomId)

/** Call it before the room's viewer session id is first read. A tab with an id of its own leaves another tab's snapshot alone. */
export function restoreViewerReturnSnapshot(roomId: string): void {
  const snapshot = readStoredRecord('localStorage', RETURN_KEY_PREFIX + roomId)
  const entries = recordOf(snapshot.entries)
  const savedId = entries[viewerSessionKey(roomId)]
  const ownId = readStorageItem('sessionStorage', viewerSessionKey(roomId))
  if (!ownId || ownId === savedId) dropViewerReturnSnapshot(roomId)
  if (ownId || !savedId || isStale(snapshot.at)) return
  for (const [key, value] of Object.entries(entries))
    if (typeof value === 'string') writeStorageItem('sessionStorage', key, value)
}

/** Snapshots hold tokens: none stays longer than to the next start of the application. */
export function dropStaleReturnSnapshots(): void {
  for (const key of listStorageKeys('localStorage', RETURN_KEY_PREFIX))
    if (isStale(readStoredRecord('localStorage', key).at)) removeStorageItem('localStorage', key)
}
