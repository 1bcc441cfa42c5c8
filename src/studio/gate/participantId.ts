import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

const KEY_PREFIX = 'studio-meeting-participant:'

const keyOf = (roomKey: string, userId: string) => `${KEY_PREFIX}${roomKey}:${userId || 'guest'}`

function makeId(userId: string): string {
  // `randomUUID` exists only on secure connections.
  const random = 'randomUUID' in crypto ? crypto.randomUUID() : Math.random().toString(36).slice(2, 10)
  return userId ? `user-${userId}-${random}` : `guest-${random}`
}

function keep(key: string, id: string): string {
  writeStorageItem('sessionStorage', key, id)
  return id
}

/**
 * The id of this account or guest in the room. Each tab has its own, which survives a reload. Empty
 * without a room.
 */
export function getMeetingParticipantId(roomKey: string, userId = ''): string {
  if (!roomKey) return ''
  const key = keyOf(roomKey, userId)
  const known = readStorageItem('sessionStorage', key)
  return known || keep(key, readStorageItem('sessionStorage', KEY_PREFIX + roomKey) || makeId(userId))
}

/**
 * Makes another id: a duplicated tab brings along one that is in the room already, and the next person at
 * a shared computer that of the one before.
 */
export const renewParticipantId = (roomKey: string, userId = ''): string =>
  keep(keyOf(roomKey, userId), makeId(userId))
