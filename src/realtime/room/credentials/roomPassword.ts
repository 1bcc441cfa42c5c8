import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { ROOM_PASSWORD_KEY_PREFIX } from './entryKeys'

/** The token that the room gave for its password; null when nobody typed it in this tab. */
export function readRoomPasswordToken(roomId: string): string | null {
  return (roomId && readStorageItem('sessionStorage', ROOM_PASSWORD_KEY_PREFIX + roomId)) || null
}

export function storeRoomPasswordToken(roomId: string, token: string): void {
  if (roomId && token) writeStorageItem('sessionStorage', ROOM_PASSWORD_KEY_PREFIX + roomId, token)
}

/** For a token that the room no longer takes. */
export function forgetRoomPasswordToken(roomId: string): void {
  removeStorageItem('sessionStorage', ROOM_PASSWORD_KEY_PREFIX + roomId)
}
