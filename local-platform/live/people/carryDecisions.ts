import { canPresentRole } from '@protocol/roles'
import type { RoomNotices } from '@protocol/room/events'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { dropRole } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { moveRole } from './moveRole'
import { isSamePerson, ownKeysOf } from './personKey'

const LIMITS = ['lockedParticipants', 'greenRoomParticipants', 'shadowBannedParticipants'] as const

/** The other identities of this session that are the same person's. */
export const otherIdsOf = ({ personKeys }: RoomState, participantId: string): string[] =>
  Object.keys(personKeys).filter(
    (id) => id !== participantId && isSamePerson(personKeys[id], personKeys[participantId]),
  )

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

/**
 * Whoever comes in on a new page is what the hosts have made of them before: backstage, silenced, or an attendee.
 * An account or a registration brings everything along. A browser may have several people, so it hands on limits alone.
 */
export function carryDecisions(
  room: LiveRoom,
  state: RoomState,
  { person: { participantId }, standing }: Participant,
) {
  const ownKeys = ownKeysOf(state.personKeys[participantId])
  const before = listsOf(state, participantId)
  for (const former of otherIdsOf(state, participantId)) {
    const isSurelyThem = isSamePerson(state.personKeys[former], ownKeys)
    if (isSurelyThem && !room.placeOfAnybody(former)) moveRole(state, former, participantId)
    // Whoever runs the room by account is no guest who used the same browser.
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

/** The same for somebody who only watches, and can do no more than write. */
export function staySilenced(room: LiveRoom, state: RoomState, attendeeId: string) {
  const { shadowBannedParticipants: silenced } = state
  if (!silenced.includes(attendeeId) && otherIdsOf(state, attendeeId).some((id) => silenced.includes(id)))
    changeList(room, state, 'shadowBannedParticipants', [...silenced, attendeeId])
}

/** A new role is the person's: what their earlier pages were barred from would come back with the next one. */
export function forgetFormerRoles(room: LiveRoom, state: RoomState, participantId: string) {
  for (const former of otherIdsOf(state, participantId)) {
    if (room.placeOfAnybody(former)) continue
    delete state.roleAssignments[former]
    delete state.shareBlocks[former]
  }
}

/** Ends what somebody was, also on their earlier pages: a closed tab can be opened again. */
export function dropRoles(room: LiveRoom, state: RoomState, participantId: string) {
  dropRole(state, participantId)
  for (const former of otherIdsOf(state, participantId))
    if (!room.placeOfAnybody(former)) dropRole(state, former)
}

function copyLimits(state: RoomState, from: string, to: string) {
  for (const list of LIMITS) if (state[list].includes(from)) state[list] = [...new Set([...state[list], to])]
  const { [from]: role } = state.roleAssignments
  const { [from]: block } = state.shareBlocks
  if (role && !canPresentRole(role)) state.roleAssignments[to] ??= role
  if (block) state.shareBlocks[to] ??= block
}
