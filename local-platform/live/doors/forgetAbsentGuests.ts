import { canPresentRole } from '@protocol/roles'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf } from '../rooms/roles'
import { forgetGuest } from '../waiting-room/keptGuests'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'

/**
 * Whoever was inside, or was let in from the waiting room, comes through a shut door. That ends for guests who have left
 * before it was shut and, once a host has put somebody out, for all who are not there: guests known by nothing but a
 * browser can be made up, and kept ready for the time after a ban.
 */
export function forgetAbsentGuests(room: LiveRoom) {
  const { state, places, audience } = room
  if (!state) return
  const { meetingLocked, waitingRoomEnabled } = state.hostControls
  if (!meetingLocked && !waitingRoomEnabled) return
  const hasPutOut = state.removals.length > 0
  const present = new Set([
    ...[...places.values()].map(({ person }) => person.participantId),
    ...[...audience.seats.values()].map(({ doorId }) => doorId),
  ])
  const isKnown = (id: string) => state.personKeys[id]?.some((key) => !key.startsWith('device:')) === true
  const mayReturn = (id: string) =>
    present.has(id) ||
    isKnown(id) ||
    canPresentRole(roleOf(state, id)) ||
    !(hasPutOut || state.leftIds?.includes(id))
  state.admittedIds = state.admittedIds.filter(mayReturn)
  if (!hasPutOut) return
  for (const entry of waitingRoomOf(room).entries.values()) {
    const { decision, socket, proofs, guest } = entry
    const isOnTheirWay = decision?.admitted === true && !socket
    if (isOnTheirWay && !proofs.accountUserId && !guest.isRegistered) forgetGuest(room, entry)
  }
}
