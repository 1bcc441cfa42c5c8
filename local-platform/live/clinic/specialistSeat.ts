import { withdrawUids } from '../doors/mediaUidOwners'
import type { LivePlatform } from '../live'
import { passHostOn } from '../people/changeHost'
import { leaveRoom } from '../people/leaveRoom'
import { moveRole } from '../people/moveRole'
import type { PersonKey } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import { dropRole } from '../rooms/roles'
import { forgetGuest } from '../waiting-room/keptGuests'
import type { WaitingEntry } from '../waiting-room/waitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { type SpecialistClaim, HANDOFFS } from './handoffs'

interface Specialist {
  handoffId: string
  participantId: string
  personKeys: readonly PersonKey[]
}

/** Those who wait with the claim on a room's request, the latest last: one specialist, perhaps on several pages. */
export const listWaitingSpecialists = (room: LiveRoom): WaitingEntry[] =>
  [...waitingRoomOf(room).entries.values()].filter(({ guest }) => guest.isHandoffClaimant)

/** A claim is one place in the visit. Somebody who comes in on it replaces the page before. */
export function seatSpecialist(live: LivePlatform, room: LiveRoom, { handoffId, ...specialist }: Specialist) {
  const handoffs = live.platform.records.of(HANDOFFS)
  const { claim } = handoffs.need(handoffId)
  const { participantId } = specialist
  if (!claim || claim.participantId === participantId) return
  const personKeys = claim.personKeys.length > 0 ? claim.personKeys : specialist.personKeys
  handoffs.update(handoffId, { claim: { ...claim, participantId, personKeys } })
  if (!claim.participantId) return
  // Without a waiting room, no host lets the new page in. So it is admitted here.
  if (room.state) {
    room.state.admittedIds = [...new Set([...room.state.admittedIds, participantId])]
    moveRole(room.state, claim.participantId, participantId)
  }
  putOut(live, room, claim.participantId, 'joined-from-another-device')
}

/** Takes back all that a claim has given: the wait in the lobby, the place in the room, and every way back. */
export function unseatSpecialist(live: LivePlatform, room: LiveRoom, claim: SpecialistClaim) {
  for (const entry of listWaitingSpecialists(room)) {
    // A specialist who was denied has heard why, and may claim again.
    if (entry.decision?.admitted !== false)
      entry.socket?.emit('admission-response', { admitted: false, code: 'visit_ended' })
    forgetGuest(room, entry)
    putOut(live, room, entry.guest.odId, 'handoff_changed')
  }
  if (claim.participantId) putOut(live, room, claim.participantId, 'handoff_changed')
}

function putOut(
  live: LivePlatform,
  room: LiveRoom,
  participantId: string,
  reason: 'handoff_changed' | 'joined-from-another-device',
) {
  const { state } = room
  if (!state) return
  state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  const participant = room.participantOf(participantId)
  if (participant) {
    room.tellOne(participant, 'meeting-state:force-disconnect', {
      reason,
      targetParticipantId: participantId,
    })
    leaveRoom(live, room, participant, reason === 'handoff_changed' ? 'left' : 'joined_elsewhere')
  }
  if (state.hostId === participantId) passHostOn(room)
  // Comes after `passHostOn`, which leaves the former host as a co-host.
  dropRole(state, participantId)
  withdrawUids(room, participantId)
  room.changed()
}
