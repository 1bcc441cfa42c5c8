import { canPresentRole } from '@protocol/roles'
import type { RoomNotices } from '@protocol/room/events'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { dropRole } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { idsWith } from './idsOfPeople'
import { moveRole } from './moveRole'
import { isSamePerson, ownKeysOf } from './personKey'
import { personAt } from './recognise'

const LIMITS = ['lockedParticipants', 'greenRoomParticipants', 'shadowBannedParticipants'] as const

/** The other identities of this session that are the same person's. */
export const otherIdsOf = ({ personKeys }: RoomState, participantId: string): string[] =>
  idsWith(personKeys, personKeys[participantId]).filter((id) => id !== participantId)

export type PeopleList = (typeof LIMITS)[number]

/** Sets one of the room's lists of people. Only those who run the room may know who is silenced. */
export function changeList(room: LiveRoom, state: RoomState, list: PeopleList, ids: string[]) {
  state[list] = ids
  const notice: RoomNotices['meeting-state:people-changed'] = { [list]: ids }
  room.tell(
    'meeting-state:people-changed',
    notice,
    list === 'shadowBannedParticipants' ? { to: 'managers' } : {},
  )
  room.changed()
}

/** Takes a person off a list with all of their pages. Otherwise it would come back with their next one. */
export function takeOffList(room: LiveRoom, state: RoomState, list: PeopleList, participantId: string) {
  const lifted = [participantId, ...otherIdsOf(state, participantId)]
  changeList(
    room,
    state,
    list,
    state[list].filter((id) => !lifted.includes(id)),
  )
}

/**
 * Gives a person's new page what the hosts have decided about them: backstage, silenced, or a role.
 * An account or a registration brings everything along. Several people may use one browser, so it
 * hands on limits alone, and none to the next patient at a clinic's tablet.
 */
export function carryDecisions(
  room: LiveRoom,
  state: RoomState,
  { person: { participantId }, standing }: Participant,
) {
  const isPatient = standing === null && room.isForPatients()
  const isThem = (id: string) => personAt(state, id) === personAt(state, participantId)
  const ownKeys = ownKeysOf(state.personKeys[participantId])
  const before = listsOf(state, participantId)
  for (const former of otherIdsOf(state, participantId)) {
    if (isPatient && !isThem(former)) continue
    const isSurelyThem = isSamePerson(state.personKeys[former], ownKeys)
    if (isSurelyThem && !room.anyParticipantOf(former)) moveRole(state, former, participantId)
    // Somebody who runs the room by account does not get the limits of a guest in the same browser.
    else if (isSurelyThem || !standing) copyLimits(state, former, participantId)
  }
  tellLists(room, state, participantId, before)
}

const listsOf = (state: RoomState, participantId: string) =>
  LIMITS.filter((list) => state[list].includes(participantId))

/** Tells on which lists somebody stands under the id of their new page, beyond those that are `known`. */
export function tellLists(
  room: LiveRoom,
  state: RoomState,
  participantId: string,
  known: readonly PeopleList[] = [],
) {
  for (const list of listsOf(state, participantId))
    if (!known.includes(list)) changeList(room, state, list, state[list])
}

/**
 * Like `carryDecisions`, for an attendee in the Viewer. They can only write, so only silencing
 * counts.
 */
export function staySilenced(room: LiveRoom, state: RoomState, attendeeId: string) {
  const { shadowBannedParticipants: silenced } = state
  if (!silenced.includes(attendeeId) && otherIdsOf(state, attendeeId).some((id) => silenced.includes(id)))
    changeList(room, state, 'shadowBannedParticipants', [...silenced, attendeeId])
}

/**
 * Forgets the roles and blocks of a person's earlier pages after they got a new role. Otherwise
 * their next page would bring them back.
 */
export function forgetFormerRoles(room: LiveRoom, state: RoomState, participantId: string) {
  for (const former of otherIdsOf(state, participantId)) {
    if (room.anyParticipantOf(former)) continue
    delete state.roleAssignments[former]
    delete state.shareBlocks[former]
  }
}

/** Ends what somebody was, also on their earlier pages: a closed tab can be opened again. */
export function dropRoles(room: LiveRoom, state: RoomState, participantId: string) {
  dropRole(state, participantId)
  for (const former of otherIdsOf(state, participantId))
    if (!room.anyParticipantOf(former)) dropRole(state, former)
}

function copyLimits(state: RoomState, from: string, to: string) {
  for (const list of LIMITS) if (state[list].includes(from)) state[list] = [...new Set([...state[list], to])]
  const { [from]: role } = state.roleAssignments
  const { [from]: block } = state.shareBlocks
  if (role && !canPresentRole(role)) state.roleAssignments[to] ??= role
  if (block) state.shareBlocks[to] ??= block
}
