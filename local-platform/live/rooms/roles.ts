import { isManagerRole, normalizePermissionRole, type PermissionRole } from '@protocol/roles'
import type { LiveRoom } from './liveRoom'
import type { Participant } from './participant'
import type { RoomState } from './roomState'

/** The role of a participant in the running session. */
export function roleOf(state: RoomState, participantId: string): PermissionRole {
  if (participantId === state.hostId) return 'owner'
  if (state.cohostIds.includes(participantId)) return 'admin'
  return normalizePermissionRole(state.roleAssignments[participantId], { sessionType: state.sessionType })
}

export const runsRoom = (state: RoomState, { person }: Participant) =>
  isManagerRole(roleOf(state, person.participantId))

/**
 * Whether somebody runs the room by their account. Ask this for all that only the host's people see or
 * decide, such as addresses, orders and prizes: a guest may be co-host only to share their screen.
 */
export const runsRoomByAccount = (state: RoomState, participant: Participant) =>
  participant.standing !== null && runsRoom(state, participant)

/** Whether nobody is there who runs a meeting: its guests may stay and talk among themselves. */
export const isLeftToGuests = ({ state, participants }: Pick<LiveRoom, 'state' | 'participants'>): boolean =>
  state?.sessionType === 'meeting' && ![...participants.values()].some((one) => runsRoom(state, one))

/** Writes the role into the record that everybody sees. */
export function applyRole(state: RoomState, { person }: Participant) {
  person.role = roleOf(state, person.participantId)
  person.isHost = person.participantId === state.hostId
}

/** Takes somebody's role away. They then have the role of a newcomer. */
export function dropRole(state: RoomState, participantId: string) {
  state.cohostIds = state.cohostIds.filter((id) => id !== participantId)
  delete state.roleAssignments[participantId]
}
