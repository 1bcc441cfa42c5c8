import type { EventRecord } from '../../events/eventRecords'
import { isOfClinic } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { passHostOn } from '../people/changeHost'
import { attendanceOf } from '../people/recognise'
import { standingOfAccount } from '../people/standingOfAccount'
import { noteArrival } from '../people/stays'
import { nextMoment } from '../people/talks'
import { announceArrival } from '../people/welcome'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { applyRole } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { rightsOf, snapshotFor } from '../rooms/snapshot'
import { endForNext } from './endDesertedMeeting'
import { mayHold } from './openRoom'

const LISTS = [
  'admittedIds',
  'cohostIds',
  'lockedParticipants',
  'greenRoomParticipants',
  'shadowBannedParticipants',
] as const
const BY_PERSON = ['identities', 'personKeys', 'roleAssignments', 'shareBlocks'] as const

/**
 * What the people who stay take along into the next session: who they are there, and whom the room
 * keeps out.
 */
function listTakenAlong(state: RoomState, staying: readonly Participant[]): Partial<RoomState> {
  const { removals, bannedParticipants, signInRenewals, pages, madeByStandIn, madeByAccount } = state
  const isStaying = (id: string) => staying.some(({ person }) => person.participantId === id)
  // A guest who has stood in for the host must not be the host of the next session.
  const host = staying.find(({ standing, person }) => standing && person.participantId === state.hostId)
  const hostId = host ? state.hostId : null
  const lists = LISTS.map((name) => [name, state[name].filter(isStaying)])
  const records = BY_PERSON.map((name) => {
    const ofThem = Object.entries(state[name]).filter(([id]) => isStaying(id))
    return [name, Object.fromEntries<unknown>(ofThem)]
  })
  const taken = Object.fromEntries([...lists, ...records]) as Partial<RoomState>
  // A speaker whom the hosts have put backstage while they prepared would be on air as soon as their laptop wakes up.
  if (state.eventId === null) taken.greenRoomParticipants = state.greenRoomParticipants
  const given = { madeByStandIn, madeByAccount }
  return { ...taken, hostId, removals, bannedParticipants, signInRenewals, pages, ...given }
}

/** The participant ids that end with a clinic's session: those of patients who have no part in the next one. */
function listFormerIds(state: RoomState, goesOn: (id: string) => boolean): Record<string, true> {
  const isFormer = (id: string) => !attendanceOf(state, id)?.isHostOf && !goesOn(id)
  const ofThisSession = Object.keys(state.owners).filter(isFormer)
  return { ...state.formerIds, ...Object.fromEntries(ofThisSession.map((id) => [id, true] as const)) }
}

interface Company {
  staying: readonly Participant[]
  /** Who else may come back into the next session by what the door has given them before. */
  mayReturn: (participantId: string) => boolean
}

/**
 * Ends a session for all but those who stay, and begins the next one: they find themselves in it, and go on sending and
 * hearing.
 */
export function goOnWith(
  live: LivePlatform,
  room: LiveRoom,
  { staying, mayReturn }: Company,
  beginNext: () => RoomState,
): RoomState {
  const { state: before, sittingId } = room
  if (!before) return beginNext()
  const isStaying = (id: string) => staying.some(({ person }) => person.participantId === id)
  const goesOn = (id: string) => isStaying(id) || mayReturn(id)
  const uids = [...room.uidOwners.entries()].filter(([, id]) => goesOn(id))
  // Grants for these ids are still of this sitting.
  const browsers = [...room.idBrowsers.entries()]
  const formerIds = isOfClinic(live.platform, room) ? listFormerIds(before, goesOn) : {}
  room.isGoingOn = true
  endForNext(live, room, staying)
  room.nextSittingId = sittingId
  for (const [uid, id] of uids) room.uidOwners.set(uid, id)
  for (const [id, browser] of browsers) room.idBrowsers.set(id, browser)
  const next = beginNext()
  Object.assign(next, listTakenAlong(before, staying), { formerIds })
  for (const participant of staying) room.participants.set(participant.person.agoraUid, participant)
  for (const participant of staying) {
    participant.cameAt = next.meetingStartedAt
    const { participantId } = participant.person
    noteArrival(live, room, next, {
      person: live.platform.records.nextId(),
      at: nextMoment(live, next),
      personKeys: next.personKeys[participantId] ?? [],
      participant,
      before: null,
    })
    applyRole(next, participant)
    room.subscribe(participant)
    announceArrival(live, room, participant)
    const viewer = { participantId: participant.person.participantId, ...rightsOf(next, participant) }
    room.tellOne(participant, 'meeting-state:session-reset', snapshotFor(room, next, viewer))
  }
  return next
}

/**
 * Like `goOnWith`, but nobody has just come: the hosts who stay begin the session, and one of them
 * is its host. People who only helped to run the last one come back by the door of the next event.
 */
export function goOnAmongHosts(
  live: LivePlatform,
  room: LiveRoom,
  staying: readonly Participant[],
  beginNext: () => RoomState,
  event?: EventRecord,
) {
  const { identities = {} } = room.state ?? {}
  const runsNext = (userId: string) =>
    event ? mayHold(live, room, event, userId) : standingOfAccount(live, room, userId) !== null
  const mayReturn = (id: string) => !!identities[id] && runsNext(identities[id])
  const next = goOnWith(live, room, { staying, mayReturn }, beginNext)
  if (next.hostId === null) passHostOn(room)
  live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
}
