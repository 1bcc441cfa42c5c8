/*
 * Carries a role and the hosts' decisions over from one participant id to another within the room
 * state, in place.
 */
import type { RoomState } from '../rooms/roomState'

/** Moves a person's role, and what hosts have decided about them, to another page. */
export function moveRole(state: RoomState, from: string, to: string) {
  // The set prevents doubles if both ids are listed: ["a", "b"] with "a" moved to "b" gives ["b"].
  const rename = (ids: string[]) => [...new Set(ids.map((id) => (id === from ? to : id)))]
  if (state.hostId === from) state.hostId = to
  state.cohostIds = rename(state.cohostIds)
  state.lockedParticipants = rename(state.lockedParticipants)
  state.greenRoomParticipants = rename(state.greenRoomParticipants)
  state.shadowBannedParticipants = rename(state.shadowBannedParticipants)
  const { [from]: maker, ...others } = state.madeByStandIn ?? {}
  if (maker) state.madeByStandIn = { ...others, [to]: maker }
  const { [from]: giver, ...given } = state.madeByAccount ?? {}
  if (giver) state.madeByAccount = { ...given, [to]: giver }
  const { [from]: role } = state.roleAssignments
  const { [from]: block } = state.shareBlocks
  if (role) state.roleAssignments[to] = role
  if (block) state.shareBlocks[to] = block
  // The two ids must differ, or this would drop the role just written.
  delete state.roleAssignments[from]
  delete state.shareBlocks[from]
}
