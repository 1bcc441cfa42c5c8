/*
 * Waits for an event to close a room to outsiders, then goes through everybody there. Those with a
 * standing, a place in the event or the right to send stay; each other person is told why, loses
 * their admission and is taken out.
 */
import { eventOfGuest } from '../../events/schedule/showOfRoom'
import { withdrawUids } from '../doors/mediaUidOwners'
import type { LivePlatform } from '../live'
import { maySend } from '../rooms/rights'
import { mayHold } from '../session/openRoom'
import { leaveRoom } from './leaveRoom'

/**
 * When an event for registered people begins in a room, leads people without a registration there
 * to its form.
 */
export function putOffUnregistered(live: LivePlatform) {
  live.showIsClosed.subscribe((room, event) => {
    const { state } = room
    if (!state) return
    for (const participant of room.participants.values()) {
      const { participantId, accountUserId } = participant.person
      const isOfEvent =
        eventOfGuest(live.platform, room, participantId) === event.id ||
        mayHold(live, room, event, accountUserId)
      if (participant.standing || isOfEvent || maySend(state, participantId)) continue
      const why = { reason: 'registration_link_invalid', webinarId: event.id }
      // Comes before `leaveRoom`, while the person can still be reached.
      room.tellOne(participant, 'meeting-state:force-disconnect', {
        ...why,
        targetParticipantId: participantId,
      })
      // Otherwise the earlier admission would outlast the removal.
      state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
      leaveRoom(live, room, participant, 'left')
      withdrawUids(room, participantId)
    }
  })
}
