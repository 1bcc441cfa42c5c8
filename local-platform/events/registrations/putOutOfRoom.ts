import { pagesLetInAs } from '../../live/doors/registrationSeats'
import { liveOf } from '../../live/live'
import { leaveRoom } from '../../live/people/leaveRoom'
import { setEntry } from '../../live/rooms/entries'
import { dropRole } from '../../live/rooms/roles'
import { forgetGuest } from '../../live/waiting-room/keptGuests'
import { waitingRoomOf } from '../../live/waiting-room/waitingRoomOf'
import type { Platform } from '../../platform'
import { isTokenOf } from './personalLinks'
import type { StoredRegistration } from './registration'

/** The code for the waiting page, by the person's new status. */
const REFUSALS: Record<string, string | undefined> = {
  pending_approval: 'registration_pending',
  waitlisted: 'registration_waitlisted',
  rejected: 'registration_not_approved',
}

/**
 * Removes people from the waiting room who have lost their seat. The refusal isn't stored, so they
 * can come back with a new link.
 */
export function putOutOfWaitingRoom(platform: Platform, { id, status }: StoredRegistration) {
  const code = REFUSALS[status] ?? 'registration_cancelled'
  for (const room of liveOf(platform).rooms.all()) {
    for (const entry of waitingRoomOf(room).entries.values()) {
      if (!isTokenOf(platform, entry.proofs.registrationToken, id)) continue
      entry.socket?.emit('admission-response', { admitted: false, eventId: platform.records.nextId(), code })
      forgetGuest(room, entry)
    }
  }
}

/**
 * Removes people from the running event who have lost their registration or speaker's link. Their
 * page's grant stops working.
 */
export function putOutOfRoom(platform: Platform, { id }: { id: string }) {
  const live = liveOf(platform)
  for (const room of live.rooms.all()) {
    const { state } = room
    const seat = state?.seats[id]
    if (!state || !seat) continue
    const { participantId } = seat
    for (const participant of pagesLetInAs(room, participantId)) {
      const notice = {
        reason: 'registration_cancelled',
        targetParticipantId: participant.person.participantId,
      }
      room.tellOne(participant, 'meeting-state:force-disconnect', notice)
      leaveRoom(live, room, participant, 'removed_by_host')
    }
    // Without this id, the grant doesn't match its seat any more.
    setEntry(state.seats, id, { ...seat, participantId: '' })
    const pages = [participantId, ...(seat.heldBy ?? [])]
    state.admittedIds = state.admittedIds.filter((other) => !pages.includes(other))
    for (const page of pages) dropRole(state, page)
    room.changed()
  }
}
