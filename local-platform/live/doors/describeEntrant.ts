import { requestFor } from '../clinic/handoffs'
import { mayExpectPatient } from '../clinic/isForPatients'
import { isWithAnother } from '../clinic/visitDoor'
import type { LivePlatform } from '../live'
import { isSamePerson, type KnownPerson, type PersonKey, personKeysOf } from '../people/personKey'
import { isConnected } from '../people/presence'
import { peopleOf } from '../recap/runs'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import type { Standing } from '../rooms/roomRecords'
import type { Removal, RoomState } from '../rooms/roomState'
import { isEventOver } from '../session/eventProgress'
import { isRehearsal } from '../session/kinds'
import { KEPT_MS } from '../session/runSession'
import type { AdmissionGrant } from './admissionGrants'
import { endedFor } from './endedFor'
import { type Door, type EntrantFacts, type EntryRefusal, entryRefusal } from './entryRefusal'
import { passwordMarkOf } from './roomPassword'

const REMOVED_FOR_MS = 5 * 60_000

/** How long a removal still keeps somebody out. */
export const heldForMs = ({ at }: Pick<Removal, 'at'>, now: number) => Math.max(0, at + REMOVED_FOR_MS - now)

export const stillHolds = (removal: Removal, now: number): boolean =>
  removal.reason === 'banned_by_host' || heldForMs(removal, now) > 0

export interface PersonAtDoor extends KnownPerson {
  accountUserId: string | null
  /** The sign-in by which the account came. */
  signInId?: string | null
  signInRenewals?: number
  standing: Standing
  appointmentId?: string
  /** Whether a host has let them in from the waiting room. */
  isLetIn?: boolean
  /** Whether they would have to knock. Where it isn't said, they do as the hosts have set it. */
  hasToKnock?: boolean
}

/** Whether a removal means this page, too. */
export function isMeantBy(
  removal: Removal,
  { admittedIds, hostControls }: Pick<RoomState, 'admittedIds'> & Partial<Pick<RoomState, 'hostControls'>>,
  {
    participantId,
    keys,
    standing,
    appointmentId,
    isLetIn = false,
    hasToKnock = hostControls?.waitingRoomEnabled === true,
  }: Pick<PersonAtDoor, 'participantId' | 'standing' | 'appointmentId' | 'isLetIn' | 'hasToKnock'> & {
    keys: readonly PersonKey[]
  },
): boolean {
  // The owner cannot be kept out of the own room.
  if (standing === 'owner') return false
  // By the link of their own appointment comes the next patient at a clinic's tablet, also where the front desk
  // is signed in. Whoever was put out there may have come without one.
  if (standing === null && appointmentId && appointmentId !== removal.appointmentId) return false
  if (removal.participantId === participantId) return true
  const shared = (removal.personKeys ?? personKeysOf(removal)).find((key) => keys.includes(key))
  if (!shared?.startsWith('device:')) return shared !== undefined
  if (standing !== null) return false
  // Two people may share a browser. A ban keeps out both. A removal spares the one who was let in
  // by themselves, or has to knock anyway.
  const isSpared = isLetIn || admittedIds.includes(participantId) || hasToKnock
  return removal.reason === 'banned_by_host' || !isSpared
}

type Decisions = Pick<RoomState, 'removals' | 'admittedIds'> & Partial<Pick<RoomState, 'hostControls'>>

/** What was decided in a session that ended because the room was empty. */
const decisionsBefore = ({ formerRemovals }: LiveRoom, now: number): Decisions => ({
  removals: formerRemovals?.removals.filter(({ at }) => now - at < KEPT_MS) ?? [],
  admittedIds: [],
})

/** The host's decisions that keep somebody out now. */
export function listRemovals(
  { platform }: LivePlatform,
  { state }: { state: Decisions | null },
  { standing, ...known }: PersonAtDoor,
): Removal[] {
  const page = { ...known, keys: personKeysOf(known), standing }
  const now = platform.clock.now()
  return state?.removals.filter((one) => stillHolds(one, now) && isMeantBy(one, state, page)) ?? []
}

/** Whether somebody was inside on another page, such as a tab that they have closed. Several people may share a browser. */
const wasInsideElsewhere = ({ state }: LiveRoom, keys: readonly PersonKey[]) =>
  state?.admittedIds.some((id) => isSamePerson(state.personKeys[id], keys)) ?? false

/** The person as the room knows them, whichever way they come: media token or room socket. */
export function describeEntrant(
  live: LivePlatform,
  room: LiveRoom,
  person: PersonAtDoor,
): Omit<EntrantFacts, 'isIdentityInUse' | 'knowsPassword'> & { hasSeat: boolean } {
  const { state } = room
  const { participantId, standing, registrationId } = person
  const now = live.platform.clock.now()
  // Whoever could open the empty room again is still kept out of it.
  const decisions = state ?? (standing ? decisionsBefore(room, now) : null)
  const removals = listRemovals(live, { state: decisions }, person)
  // By the link of another appointment comes the next patient at a tablet, or the one who was put out there.
  const mayBePutOut =
    person.appointmentId !== undefined &&
    listRemovals(live, { state: decisions }, { ...person, appointmentId: undefined }).length > 0
  const ended = endedFor(live.platform, room, participantId)
  const role = state && !ended ? roleOf(state, participantId) : null
  const wasInside = state?.admittedIds.includes(participantId) ?? false
  return {
    isBanned: removals.some(({ reason }) => reason === 'banned_by_host'),
    removedForMs: Math.max(0, ...removals.map((removal) => heldForMs(removal, now))),
    isManager: standing !== null || role === 'owner' || role === 'admin',
    isAdmitted: !ended && wasInside,
    mayKnock: ended !== 'event' && (wasInside || wasInsideElsewhere(room, personKeysOf(person))),
    isSpeaker: !!registrationId && live.isSpeaker(room, registrationId),
    hasSeat: !!registrationId,
    mustKnock: mayBePutOut || (!!registrationId && mayExpectPatient(live.platform, room)),
  }
}

/**
 * Whether everybody has left a meeting. One in which only the host was is not deserted: they may be
 * passing the link on.
 */
export function isDeserted({ state, participants, audience }: LiveRoom): boolean {
  if (!state) return false
  // A live stream's audience may watch on other platforms.
  const isBroadcast =
    state.sessionType === 'livestream' ? state.isLiveStreaming : state.webinarLaunchedAt !== null
  if (isBroadcast || audience.present().length > 0) return false
  const isSomebodyThere = [...participants.values()].some(isConnected)
  return !isSomebodyThere && new Set(peopleOf(state).values()).size > 1
}

/**
 * The door as one person finds it. A patient with an appointment waits whatever the host has
 * switched off. A specialist whom the doctor has called waits even before a locked visit, where the
 * doctor sees them.
 */
export function describeDoor(
  { platform }: LivePlatform,
  room: LiveRoom,
  { mustWait = false, specialist = null }: { mustWait?: boolean; specialist?: object | null } = {},
): Door {
  const { state } = room
  const isLocked = state?.hostControls.meetingLocked ?? false
  const isOver = isEventOver(platform, room)
  return {
    isOpen: state !== null,
    isLocked: isLocked && !specialist,
    hasWaitingRoom: mustWait || isLocked || isOver || (state?.hostControls.waitingRoomEnabled ?? false),
    isBeforeBroadcast: state !== null && !isOver && isRehearsal(state),
    isDeserted: isDeserted(room),
  }
}

/**
 * Whether the room takes one more person. Its hosts and people who were inside always fit. So do
 * speakers and registrants: their event has counted them, and its room may be set to a smaller
 * size. Asked again as they join, because many may knock at once.
 */
export const isInRoomFor = (
  { state, participants }: LiveRoom,
  { isManager, hasSeat, isAdmitted }: Pick<EntrantFacts, 'isManager' | 'isAdmitted'> & { hasSeat: boolean },
): boolean =>
  isManager || hasSeat || isAdmitted || participants.size < (state?.hostControls.maxParticipants ?? Infinity)

/** Why the door would turn away somebody whom it has let in before, or null if they may stay. */
export function refusalSinceEntry(
  live: LivePlatform,
  room: LiveRoom,
  { passwordMark = '', ...person }: PersonAtDoor & Pick<AdmissionGrant, 'passwordMark'>,
): EntryRefusal | null {
  const record = live.rooms.find(room.id)?.record
  const knowsPassword = !record || passwordMarkOf(live.platform, record) === passwordMark
  const lacksAccount = record?.privacyMode === true && !person.accountUserId
  const entrant = {
    ...describeEntrant(live, room, person),
    isIdentityInUse: false,
    knowsPassword,
    lacksAccount,
  }
  // A page comes back by itself. If its phone has slept, the next patient may be there by then.
  const mustWait =
    record?.kind === 'visit' &&
    !requestFor(live.platform, room, person.participantId) &&
    isWithAnother(live.platform, room, { personKeys: personKeysOf(person) })
  return entryRefusal(entrant, describeDoor(live, room, { mustWait }))
}
