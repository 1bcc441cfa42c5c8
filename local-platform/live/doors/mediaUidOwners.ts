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
 * The uids that a room has given, by the uid of their screen shares. Some may be free again. Without
 * this, each knock would look through thousands of uids.
 */
const givenUids = new WeakMap<LiveRoom, Map<number, Set<string>>>()
/** Then the uids that are free again are forgotten. */
const MAX_GIVEN = 20_000

function noteUid(given: Map<number, Set<string>>, uid: string) {
  const shareUid = screenShareUidFor(uid)
  given.set(shareUid, (given.get(shareUid) ?? new Set()).add(uid))
}

function givenUidsOf(room: LiveRoom): Map<number, Set<string>> {
  const known = givenUids.get(room)
  if (known && known.size < MAX_GIVEN) return known
  const { participants, audience, uidOwners } = room
  const watching = Array.from(audience.seats.values(), ({ participant }) => participant.person.agoraUid)
  const given = new Map<number, Set<string>>()
  for (const uid of [...uidOwners.keys(), ...watching, ...participants.keys()]) noteUid(given, uid)
  givenUids.set(room, given)
  return given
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
  noteUid(givenUidsOf(room), uid)
  room.changed()
  return uid
}

function ownerOf({ participants, audience, uidOwners }: LiveRoom, uid: string): string | undefined {
  const participant = participants.get(uid)
  if (participant) return participant.person.participantId
  const seat = [...audience.seats.values()].find(({ participant: { person } }) => person.agoraUid === uid)
  return seat?.doorId ?? uidOwners.get(uid)
}

function isTaken(room: LiveRoom, uid: string, participantId: string): boolean {
  if ((ownerOf(room, uid) ?? participantId) !== participantId) return true
  const sharingAlike = givenUidsOf(room).get(screenShareUidFor(uid)) ?? []
  return [...sharingAlike].some((other) => (ownerOf(room, other) || participantId) !== participantId)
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
