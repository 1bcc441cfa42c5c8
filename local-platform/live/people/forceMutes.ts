import { canPresentRole } from '@protocol/roles'
import type { Place } from '../rooms/place'
import { areControlsLocked } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'

/** Mutes people until each has lifted exactly this mute, also over a lost link. Answers its number. */
export function muteUntilLifted({ hostControls }: RoomState, muted: readonly Place[]): number {
  const forceMuteVersion = (hostControls.forceMuteVersion ?? 0) + 1
  hostControls.forceMuteVersion = forceMuteVersion
  for (const place of muted) Object.assign(place, { forceMuteVersion, mayUnmute: false })
  return forceMuteVersion
}

/** Lifts the mute of these people, also where the host keeps attendees muted. */
export function letUnmute(people: Iterable<Place>) {
  for (const place of people) Object.assign(place, { forceMuteVersion: null, mayUnmute: true })
}

/**
 * Mutes newcomers while everybody is muted, or attendees may not unmute; never whoever has muted the others, and is back
 * after a lost link. Locked controls keep the camera off, too.
 */
export function muteOnEntry(state: RoomState, place: Place) {
  place.isCameraHeld = areControlsLocked(state, place)
  const isMuted = state.hostControls.muteAll && state.mutedAllBy !== place.person.participantId
  if (isMuted || muteReason(state, place).reason) muteUntilLifted(state, [place])
}

/** Why a muted person may not unmute by themselves; no field when they may. */
export function muteReason(state: RoomState, place: Place): { reason?: string } {
  const { muteAttendees, guestCanMute } = state.hostControls
  const isHeld = (muteAttendees || !guestCanMute) && !canPresentRole(place.person.role)
  return isHeld || areControlsLocked(state, place) ? { reason: 'host_microphone_locked' } : {}
}
