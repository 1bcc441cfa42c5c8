import { canPresentRole } from '@protocol/roles'
import type { Participant } from '../rooms/participant'
import { areControlsLocked } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'

/**
 * Mutes people until each has lifted exactly this mute, also over a lost connection. Returns its
 * number.
 */
export function muteUntilLifted({ hostControls }: RoomState, muted: readonly Participant[]): number {
  const forceMuteVersion = (hostControls.forceMuteVersion ?? 0) + 1
  hostControls.forceMuteVersion = forceMuteVersion
  for (const participant of muted) Object.assign(participant, { forceMuteVersion, mayUnmute: false })
  return forceMuteVersion
}

/** Lifts the mute of these people, also where the host keeps attendees muted. */
export function letUnmute(people: Iterable<Participant>) {
  for (const participant of people) Object.assign(participant, { forceMuteVersion: null, mayUnmute: true })
}

/**
 * Mutes newcomers while everybody is muted, or attendees may not unmute. A host who has muted the
 * others is not muted when they come back after a lost connection. Locked controls keep the camera
 * off, too.
 */
export function muteOnEntry(state: RoomState, participant: Participant) {
  participant.isCameraHeld = areControlsLocked(state, participant)
  const isMuted = state.hostControls.muteAll && state.mutedAllBy !== participant.person.participantId
  if (isMuted || muteReason(state, participant).reason) muteUntilLifted(state, [participant])
}

/** Why a muted person may not unmute by themselves; no field when they may. */
export function muteReason(state: RoomState, participant: Participant): { reason?: string } {
  const { muteAttendees, guestCanMute } = state.hostControls
  const isHeld = (muteAttendees || !guestCanMute) && !canPresentRole(participant.person.role)
  return isHeld || areControlsLocked(state, participant) ? { reason: 'host_microphone_locked' } : {}
}
