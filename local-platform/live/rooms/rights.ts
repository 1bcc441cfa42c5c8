import { canPresentRole, isManagerRole } from '@protocol/roles'
import type { HostControls } from '@protocol/room/records'
import { isPaused } from '../session/kinds'
import type { Participant } from './participant'
import { roleOf } from './roles'
import type { Standing } from './roomRecords'
import type { RoomState } from './roomState'

type GuestControl = Extract<keyof HostControls, `allowGuest${string}`>

/** People on stage always may. For others, the host's control decides. */
export const mayAsGuest = (state: RoomState, participantId: string, control: GuestControl) =>
  canPresentRole(roleOf(state, participantId)) || state.hostControls[control]

/** While the board of a stage is interactive, everybody may use it. */
export const mayUseWhiteboard = (state: RoomState, participantId: string, stageScope: string) =>
  mayAsGuest(state, participantId, 'allowGuestWhiteboard') ||
  state.stages[stageScope]?.whiteboardSession.interactive === true

/** Whether a person may send camera and microphone. An audience only watches. */
export const maySend = (state: RoomState, participantId: string) => roleOf(state, participantId) !== 'viewer'

/** Whether newcomers have to be let in, or stay outside. */
export const isDoorShut = ({ hostControls }: RoomState): boolean =>
  hostControls.meetingLocked || hostControls.waitingRoomEnabled

/**
 * Whether somebody waits in the room for a planned live stream that is off air. Its hosts are then
 * among themselves.
 */
export const waitsForStream = (state: RoomState, { standing, person }: Participant): boolean =>
  isPaused(state) && standing === null && !maySend(state, person.participantId)

/** Whether a host has lowered somebody's role. */
const isDemoted = (state: RoomState, participantId: string) =>
  !isManagerRole(roleOf(state, participantId)) &&
  (participantId in state.shareBlocks || participantId in state.roleAssignments)

/**
 * Whether somebody who enters becomes co-host by their account's standing. Not if the host has
 * demoted them, unless they are the owner.
 */
export const entersAsCohost = (state: RoomState, participantId: string, standing: Standing) =>
  standing === 'owner' || (standing !== null && !isDemoted(state, participantId))

/** Whether a host has demoted an account, on any of its pages. */
export const isAccountDemoted = (state: RoomState, userId: string) =>
  Object.keys(state.identities).some((id) => state.identities[id] === userId && isDemoted(state, id))

/** Whether a host has locked this person's controls: they may switch off what they send, and nothing on. */
export const areControlsLocked = (state: RoomState, { person: { participantId } }: Participant): boolean =>
  state.lockedParticipants.includes(participantId) && !isManagerRole(roleOf(state, participantId))

/** Whether the host keeps this person's camera off, and has not allowed it to them alone. */
export function isCameraBarred(state: RoomState, participant: Participant): boolean {
  if (participant.isCameraHeld && areControlsLocked(state, participant)) return true
  const isExempt = participant.mayShowCamera || isManagerRole(roleOf(state, participant.person.participantId))
  return state.hostControls.camerasOff === true && !isExempt
}

/**
 * For what everybody sees over the stage. A guest of a meeting may show it if the host allows it,
 * the audience of a webinar never.
 */
export const mayShowAsGuest = (
  state: RoomState,
  participantId: string,
  control: 'allowGuestScreenShare' | 'allowGuestAnnotate' | 'allowGuestLaserPointer',
) => maySend(state, participantId) && mayAsGuest(state, participantId, control)

/**
 * Whether a host has taken the room's lead from this person, and with it the screen share. Whoever
 * has only come down from the stage shares like others of their role.
 */
export const isShareBlocked = ({ shareBlocks }: RoomState, participantId: string): boolean =>
  shareBlocks[participantId] === 'demoted_from_admin'

/** Why somebody may not share their screen; null when they may. */
export function shareRefusal(state: RoomState, participantId: string): string | null {
  const isAllowed = mayShowAsGuest(state, participantId, 'allowGuestScreenShare')
  if (isAllowed && !isShareBlocked(state, participantId)) return null
  return state.shareBlocks[participantId] ?? 'disabled_by_host'
}
