import { isManagerRole, normalizePermissionRole, type PermissionRole } from '@protocol/roles'
import type { Participant } from './participant'
import type { RoomState } from './roomState'

/** What somebody is in the running session, by participant id. */
export function roleOf(state: RoomState, participantId: string): PermissionRole {
  if (participantId === state.hostId) return 'owner'
  if (state.cohostIds.includes(participantId)) return 'admin'
  return normalizePermissionRole(state.roleAssignments[participantId], { sessionType: state.sessionType })
}

export const runsRoom = (state: RoomState, { person }: Participant) =>
  isManagerRole(roleOf(state, person.participantId))

/**
 * Whether somebody reads the addresses of others: who runs the room by their account. A guest whom the host has made
 * co-host there runs it as well, and reads none.
 */
export const seesAddresses = (state: RoomState, participant: Participant) =>
  participant.standing !== null && runsRoom(state, participant)

/** Writes the role into the record that everybody sees. */
export function applyRole(state: RoomState, { person }: Participant) {
  person.role = roleOf(state, person.participantId)
  person.isHost = person.participantId === state.hostId
}

/** Takes somebody's role. They are then what everybody is who enters. */
export function dropRole(state: RoomState, participantId: string) {
  state.cohostIds = state.cohostIds.filter((id) => id !== participantId)
  delete state.roleAssignments[participantId]
}
