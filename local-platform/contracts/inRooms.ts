import { textOf } from '@protocol/fields'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { USERS } from '../accounts/users/users'
import { registrationsIn } from '../events/registrations/registration'
import { speakersIn } from '../events/speakers/speakers'
import { requestFor } from '../live/clinic/handoffs'
import { liveOf } from '../live/live'
import { registrationIdIn } from '../live/people/personKey'
import type { LiveRoom } from '../live/rooms/liveRoom'
import type { Participant } from '../live/rooms/participant'
import { runsRoomByAccount } from '../live/rooms/roles'
import type { RoomState } from '../live/rooms/roomState'
import type { RoomCaller } from '../live/socket/roomCaller'
import type { Platform } from '../platform'
import { SAVED_SESSIONS } from '../workspace/history/savedSessions'
import { COPIES, type Copy, type StoredCopy } from './copies/copyRecord'

/** The launches that a room shows on one of its stages. */
const groupsOnStage = (room: LiveRoom | null): string[] =>
  Object.values(room?.state?.stages ?? {})
    .map(({ contractShare }) => textOf(contractShare?.groupId))
    .filter(Boolean)

/** The ids of the account's templates that are on a stage right now. */
export function templatesOnStage(platform: Platform, ownerId: string): Set<string> {
  const groupIds = liveOf(platform)
    .rooms.all()
    .filter((room) => room.ownerId === ownerId)
    .flatMap(groupsOnStage)
  return new Set(
    groupIds.flatMap((groupId) => platform.records.of(COPIES).find({ groupId })?.templateId ?? []),
  )
}

/**
 * Whether somebody signs as the participant. A guest whom the host has made co-host still does, but not the
 * specialist whom a doctor has called to a patient.
 */
export const isGuestSigner = (
  { live, room, state }: Pick<RoomCaller, 'live' | 'room' | 'state'>,
  participant: Participant,
): boolean =>
  !runsRoomByAccount(state, participant) &&
  requestFor(live.platform, room, participant.person.participantId) === null

/**
 * The address by which a room knows somebody, from their registration or account. A forwarded link or
 * a shared computer brings in another person, who comes under their own name.
 */
export function knownEmailOf(
  platform: Platform,
  { personKeys }: RoomState,
  { person, personKey, email }: Participant,
): string | undefined {
  const id = registrationIdIn([personKey, ...(personKeys[person.participantId] ?? [])]) ?? ''
  const owner =
    registrationsIn(platform).get(id) ??
    speakersIn(platform).get(id) ??
    platform.records.of(USERS).get(person.accountUserId ?? '')
  return email && owner && mayBeNamesOfOne(owner.name, person.name ?? '') ? email : undefined
}

/** Whether a copy was launched in a session that still runs. */
export const isOfRunningSession = (platform: Platform, { roomId, sessionId }: Copy): boolean =>
  Boolean(roomId && sessionId) && liveOf(platform).rooms.byId(textOf(roomId))?.state?.sessionId === sessionId

/**
 * The copies of a live session, newest first. Those on stage go before the others, so that later
 * launches don't push them off a list. In both groups, the ones that are not `isDone` lead.
 */
export function listSessionCopies(
  platform: Platform,
  { roomId, sessionId }: { roomId: string; sessionId: string },
  isDone: (copy: StoredCopy) => boolean = () => false,
): StoredCopy[] {
  const copies = platform.records
    .of(COPIES)
    .list({ sessionId, roomId, isDeleted: false }, { descending: true })
  const onStage = groupsOnStage(copies.length > 0 ? liveOf(platform).rooms.byId(roomId) : null)
  const openFirst = [...copies.filter((copy) => !isDone(copy)), ...copies.filter(isDone)]
  const isShown = ({ groupId }: StoredCopy) => onStage.includes(groupId)
  return [...openFirst.filter(isShown), ...openFirst.filter((copy) => !isShown(copy))]
}

/** Whether somebody can have been in a session of the account's rooms. Of one that has ended, nobody's id is known. */
export function mayHaveAttended(
  platform: Platform,
  ownerId: string,
  { roomId, sessionId, participantId }: { roomId: string; sessionId: string; participantId: string },
): boolean {
  const room = liveOf(platform).rooms.byId(roomId)
  if (room?.state?.sessionId !== sessionId)
    return platform.records.of(SAVED_SESSIONS).find({ ownerId, sessionId }) !== null
  return room.ownerId === ownerId && Object.hasOwn(room.state.identities, participantId)
}
