import { recordOf } from '@protocol/fields'
import {
  readStorageItem,
  removeStorageItem,
  writeStorageItem,
  type StorageName,
} from '@/lib/platform/storage'

type SessionId = string | number

/** Where a room's choice of captions on or off is kept. */
export const roomCaptionsChoiceKey = (roomKey: string, scope: string): string =>
  `halvo:room-captions:${JSON.stringify([roomKey, scope])}`

/** Remembers whether captions are on, for this session of the room alone. */
export function saveRoomCaptionsChoice(
  roomKey: string,
  sessionId: SessionId,
  scope: string,
  enabled: boolean,
): void {
  if (!roomKey || !sessionId || !scope) return
  const key = roomCaptionsChoiceKey(roomKey, scope)
  const value = JSON.stringify({ sessionId: String(sessionId), enabled })
  if (writeStorageItem('localStorage', key, value)) return
  // An earlier choice there would win over this one.
  removeStorageItem('localStorage', key)
  writeStorageItem('sessionStorage', key, value)
}

/** The stored choice; null when there is none for this session. Throws when the text is no JSON. */
function parseRoomCaptionsChoice(stored: string | null, sessionId: SessionId): boolean | null {
  const choice = recordOf(JSON.parse(stored ?? 'null'))
  return choice.sessionId === String(sessionId) && typeof choice.enabled === 'boolean' ? choice.enabled : null
}

/** The choice of this session, wherever it was kept; `olderScope` also looks under the key of earlier builds. */
export function readRoomCaptionsChoice(
  roomKey: string,
  sessionId: SessionId,
  scope: string,
  olderScope?: string,
): boolean | null {
  if (!roomKey || !sessionId || !scope) return null
  const read = (storage: StorageName, key: string) => {
    try {
      return parseRoomCaptionsChoice(readStorageItem(storage, key), sessionId)
    } catch {
      return null
    }
  }
  const key = roomCaptionsChoiceKey(roomKey, scope)
  const choice = read('localStorage', key) ?? read('sessionStorage', key)
  if (choice !== null || !olderScope) return choice
  return read('sessionStorage', `halvo:captions:${JSON.stringify([roomKey, olderScope])}`)
}
