import type { Seat } from '../socket/seat'

/** Tells the first time that somebody writes, votes or reacts, so that a thousand reactions are one event. */
export function noteEngagement({ live, room, place }: Seat): void {
  if (place.hasTakenPart) return
  place.hasTakenPart = true
  live.platform.events.announce('participant.engaged', room.ownerId, {
    roomId: room.id,
    participantId: place.person.participantId,
  })
}
