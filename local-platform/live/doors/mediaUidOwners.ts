import { isServiceUid, personUidFor } from '@protocol/mediaUids'
import type { Live } from '../live'
import { endMedia } from '../mediaRules'
import type { LiveRoom } from '../rooms/liveRoom'

/** Stands as the owner of a uid whose person has come to the door again under another one. */
const WITHDRAWN = ''

export const isUidWithdrawn = (room: LiveRoom, uid: string) => room.uidOwners.get(uid) === WITHDRAWN

/** The media uid of somebody who is let in. Two people may hash to one, and the network knows them by nothing else. */
export function giveUid(live: Live, room: LiveRoom, participantId: string, wished: string): string {
  const isUsable = Number.isSafeInteger(Number(wished)) && Number(wished) > 0 && !isServiceUid(wished)
  let uid = String(isUsable ? Number(wished) : personUidFor(participantId))
  const ownerOf = (one: string) => room.places.get(one)?.person.participantId ?? room.uidOwners.get(one)
  while ((ownerOf(uid) ?? participantId) !== participantId) {
    uid = String(personUidFor(`${participantId}:${uid}`))
  }
  withdrawOthers(live, room, participantId, uid)
  room.uidOwners.set(uid, participantId)
  room.changed()
  return uid
}

/** One admission is one listener: a uid that its person has not joined under is worth nothing once they have another. */
function withdrawOthers(live: Live, room: LiveRoom, participantId: string, kept: string) {
  for (const [uid, owner] of room.uidOwners.entries()) {
    if (owner !== participantId || uid === kept || room.places.has(uid)) continue
    room.uidOwners.set(uid, WITHDRAWN)
    endMedia(live, room, uid)
  }
}
