import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import type { Removal } from '../rooms/roomState'
import type { Standing } from '../rooms/roomRecords'
import { type Door, type Entrant, type EntryRefusal, entryRefusal } from './entryRefusal'

const REMOVED_FOR_MS = 5 * 60_000

/** How long a removal still keeps somebody out. */
export const heldForMs = ({ at }: Pick<Removal, 'at'>, now: number) => Math.max(0, at + REMOVED_FOR_MS - now)

interface Person {
  participantId: string
  accountUserId: string | null
  standing: Standing
  registrationId?: string | null
}

/** The person as the room knows them, whichever way they come: media token or room socket. */
export function describeEntrant(
  { platform, isSpeaker }: Live,
  { state }: LiveRoom,
  { participantId, accountUserId, standing, registrationId }: Person,
): Omit<Entrant, 'isIdentityInUse' | 'knowsPassword'> {
  // A new window makes a new guest, but the personal link tells who it is.
  const ids = [participantId, registrationId && state?.seats[registrationId]?.participantId]
  const isThem = (other: { participantId: string; accountUserId: string | null }) =>
    ids.includes(other.participantId) || (accountUserId !== null && other.accountUserId === accountUserId)
  // The owner cannot be kept out of the own room.
  const removals = standing === 'owner' ? [] : (state?.removals.filter(isThem) ?? [])
  const now = platform.clock.now()
  const role = state && roleOf(state, participantId)
  return {
    isBanned: removals.some(({ reason }) => reason === 'banned_by_host'),
    removedForMs: Math.max(0, ...removals.map((removal) => heldForMs(removal, now))),
    isManager: standing !== null || role === 'owner' || role === 'admin',
    isAdmitted: state?.admittedIds.includes(participantId) ?? false,
    isSpeaker: !!registrationId && isSpeaker(registrationId),
  }
}

/** The door as it stands for somebody; a patient with an appointment waits whatever the host has switched off. */
export function describeDoor({ state }: LiveRoom, { mustWait = false } = {}): Door {
  return {
    isOpen: state !== null,
    isLocked: state?.hostControls.meetingLocked ?? false,
    hasWaitingRoom: mustWait || (state?.hostControls.waitingRoomEnabled ?? false),
    isBeforeBroadcast: state?.sessionType === 'webinar' && state.webinarLaunchedAt === null,
  }
}

/** Why the door would turn away somebody whom it has let in before; null while they may stay. */
export const refusalSinceEntry = (live: Live, room: LiveRoom, person: Person): EntryRefusal | null =>
  entryRefusal(
    { ...describeEntrant(live, room, person), isIdentityInUse: false, knowsPassword: true },
    describeDoor(room),
  )
