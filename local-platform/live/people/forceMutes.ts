import { canPresentRole, isManagerRole } from '@protocol/roles'
import type { Place } from '../rooms/place'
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

/** Mutes newcomers while everybody is muted, or attendees may not unmute. */
export function muteOnEntry(state: RoomState, place: Place) {
  if (state.hostControls.muteAll || muteReason(state, place).reason) muteUntilLifted(state, [place])
}

/** Why a muted person may not unmute by themselves; no field when they may. */
export function muteReason(
  { hostControls, lockedParticipants }: RoomState,
  { person }: Place,
): { reason?: string } {
  const isHeld = (hostControls.muteAttendees || !hostControls.guestCanMute) && !canPresentRole(person.role)
  const isLocked = lockedParticipants.includes(person.participantId) && !isManagerRole(person.role)
  return isHeld || isLocked ? { reason: 'host_microphone_locked' } : {}
}
