import { isServiceUid, personUidFor } from '@protocol/mediaUids'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

/**
 * The uid under which this page joins a room's media: an account and a participant have the same one everywhere, a
 * guest keeps one for each room as long as the tab lives. Null before the room is known.
 */
export function getStudioMediaUid(
  roomId: string | null | undefined,
  userId?: string | null,
  participantId?: string | null,
): number | null {
  if (!roomId) return null
  if (userId) return personUidFor(`user:${userId}`)
  if (participantId) return personUidFor(`participant:${participantId}`)
  return readGuestUid(roomId) ?? createGuestUid(roomId)
}

const keyOf = (roomId: string) => `studio-agora-uid:${roomId}`

function readGuestUid(roomId: string): number | null {
  const uid = Number(readStorageItem('sessionStorage', keyOf(roomId)))
  return Number.isInteger(uid) && uid > 0 && !isServiceUid(uid) ? uid : null
}

function createGuestUid(roomId: string): number {
  // Pages without a secure connection have no UUIDs.
  const seed = 'randomUUID' in crypto ? crypto.randomUUID() : Math.random().toString(36).slice(2, 12)
  const uid = personUidFor(`guest:${roomId}:${seed}`)
  writeStorageItem('sessionStorage', keyOf(roomId), String(uid))
  return uid
}
