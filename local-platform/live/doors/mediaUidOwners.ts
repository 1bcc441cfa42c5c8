import { isServiceUid, personUidFor, screenShareUidFor } from '@protocol/mediaUids'
import { attendeeIdOf } from '../audience/admissionTokens'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { AdmissionGrant } from './admissionGrants'

/**
 * The owner of a uid that is not good any more, such as that of a person who has got another one.
 */
const WITHDRAWN = ''

/**
 * Whether a person still has the uid that the door gave them. After thousands of knocks the room
 * forgets old uids, so people who are there are looked up as well.
 */
export function hasUid(
  { platform }: LivePlatform,
  { participants, audience, uidOwners }: LiveRoom,
  { agoraUid, participantId }: Pick<AdmissionGrant, 'agoraUid' | 'participantId'>,
): boolean {
  const owner = uidOwners.get(agoraUid)
  if (owner !== undefined) return owner === participantId
  const participant = participants.get(agoraUid)
  if (participant) return participant.person.participantId === participantId
  return audience.seats.get(attendeeIdOf(platform, participantId))?.participant.person.agoraUid === agoraUid
}

/**
 * Gives somebody who is let in a media uid of their own. Two people's ids may hash to the same uid,
 * or to the same one for their screen shares, and the network identifies people only by uid.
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

function isTaken(
  { participants, audience, uidOwners }: LiveRoom,
  uid: string,
  participantId: string,
): boolean {
  const owners = new Map(uidOwners.entries())
  for (const { participant, doorId } of audience.seats.values())
    owners.set(participant.person.agoraUid, doorId)
  for (const [one, { person }] of participants) owners.set(one, person.participantId)
  if ((owners.get(uid) ?? participantId) !== participantId) return true
  const shareUid = screenShareUidFor(uid)
  return [...owners].some(
    ([other, owner]) => (owner || participantId) !== participantId && screenShareUidFor(other) === shareUid,
  )
}

/**
 * Withdraws a person's uids, except those that are in use in the room. One admission is for one
 * listener, so former uids end when a person gets another one, or may not come back.
 */
export function withdrawUids(room: LiveRoom, participantId: string, kept?: string) {
  for (const [uid, owner] of room.uidOwners.entries()) {
    if (owner !== participantId || uid === kept || room.participants.has(uid)) continue
    room.uidOwners.set(uid, WITHDRAWN)
    room.changed()
  }
}

/**
 * Makes people who are not there ask at the door again, because its rules have changed. Their pages
 * do that by themselves.
 */
export function withdrawUnusedUids(room: LiveRoom, isKept: (participantId: string) => boolean) {
  const { participants, audience, uidOwners } = room
  const present = new Set([...participants.values()].map(({ person }) => person.participantId))
  for (const [uid, owner] of uidOwners.entries())
    if (owner !== WITHDRAWN && !present.has(owner) && !audience.seats.has(owner) && !isKept(owner))
      uidOwners.set(uid, WITHDRAWN)
  room.changed()
}
