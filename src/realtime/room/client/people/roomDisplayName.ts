import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import type { RoomCore } from '../RoomCore'

/** sessionStorage: the name that the prejoin offers. */
const PREJOIN_NAME_KEY = 'halvo-prejoin-name'
/** sessionStorage, followed by the meeting id: what a guest is called there. */
const GUEST_NAME_KEY_PREFIX = 'halvo-guest-name:'
/** localStorage, followed by room key and account: what somebody was named there last. */
const ROOM_NAME_KEY_PREFIX = 'halvo-room-name:'

const roomNameKey = (roomKey: string, accountUserId?: string | null) =>
  `${ROOM_NAME_KEY_PREFIX}${roomKey}:${accountUserId ?? ''}`

/** Keeps the name that a person goes by in a room, so that they come back under it. */
export function rememberRoomDisplayName(roomKey: string, name: string, accountUserId?: string | null): void {
  writeStorageItem('localStorage', roomNameKey(roomKey, accountUserId), name)
}

export function readRoomDisplayName(roomKey: string, accountUserId?: string | null): string {
  return readStorageItem('localStorage', roomNameKey(roomKey, accountUserId)) ?? ''
}

/** The room gave this page's person another name. */
export function noteOwnRename({ self, inputs }: RoomCore, name: string, at: number): void {
  if (at < self.namedAt) return
  self.name = name
  self.namedAt = at
  const { meetingId, displayNameRoomKey, accountUserId } = inputs
  rememberRoomDisplayName(displayNameRoomKey || meetingId, name, accountUserId)
  writeStorageItem('sessionStorage', PREJOIN_NAME_KEY, name)
  writeStorageItem('sessionStorage', GUEST_NAME_KEY_PREFIX + meetingId, name)
}
