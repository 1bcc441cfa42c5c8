import { isServiceUid, personUidFor, screenShareUidFor } from '@protocol/mediaUids'
import type { LiveRoom } from '../rooms/liveRoom'

/** Stands as the owner of a uid whose person has come to the door again under another one. */
const WITHDRAWN = ''

export const isUidWithdrawn = (room: LiveRoom, uid: string) => room.uidOwners.get(uid) === WITHDRAWN

/**
 * The media uid of somebody who is let in. Two people may hash to one, or to one for their screen shares, and the network
 * knows them by nothing else.
 */
export function giveUid(room: LiveRoom, participantId: string, wished: string): string {
  const isUsable = Number.isSafeInteger(Number(wished)) && Number(wished) > 0 && !isServiceUid(wished)
  let uid = String(isUsable ? Number(wished) : personUidFor(participantId))
  while (isTaken(room, uid, participantId)) uid = String(personUidFor(`${participantId}:${uid}`))
  withdrawUids(room, participantId, uid)
  room.uidOwners.set(uid, participantId)
  room.changed()
  return uid
}

function isTaken({ places, uidOwners }: LiveRoom, uid: string, participantId: string): boolean {
  const ownerOf = (one: string) => places.get(one)?.person.participantId ?? uidOwners.get(one)
  if ((ownerOf(uid) ?? participantId) !== participantId) return true
  const shareUid = screenShareUidFor(uid)
  return [...places.keys(), ...uidOwners.keys()].some(
    (other) => screenShareUidFor(other) === shareUid && (ownerOf(other) || participantId) !== participantId,
  )
}

/**
 * Ends what was given under somebody's uids that no place in the room uses. One admission is one listener: once a person
 * has another uid, or may not come back, the former ones are worth nothing.
 */
export function withdrawUids(room: LiveRoom, participantId: string, kept?: string) {
  for (const [uid, owner] of room.uidOwners.entries()) {
    if (owner !== participantId || uid === kept || room.places.has(uid)) continue
    room.uidOwners.set(uid, WITHDRAWN)
    room.changed()
  }
}
