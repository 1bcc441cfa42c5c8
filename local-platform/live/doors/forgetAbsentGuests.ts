import { canPresentRole } from '@protocol/roles'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'

/**
 * Whoever was inside comes back through a shut door. Once a host has put somebody out, that ends for guests who are not
 * there and known by nothing but a browser: those can be made up, and kept ready for the time after a ban.
 */
export function forgetAbsentGuests({ state, places, audience }: LiveRoom) {
  if (!state || state.removals.length === 0) return
  const { meetingLocked, waitingRoomEnabled } = state.hostControls
  if (!meetingLocked && !waitingRoomEnabled) return
  const present = new Set([
    ...[...places.values()].map(({ person }) => person.participantId),
    ...[...audience.seats.values()].map(({ doorId }) => doorId),
  ])
  const isKnown = (id: string) => state.personKeys[id]?.some((key) => !key.startsWith('device:')) === true
  state.admittedIds = state.admittedIds.filter(
    (id) => present.has(id) || isKnown(id) || canPresentRole(roleOf(state, id)),
  )
}
