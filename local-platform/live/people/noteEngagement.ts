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

/** Adds to the room's totals, by which a page that was away catches up. Effects and raised hands count as well. */
export function countReaction({ state, room }: Seat, isBoosted = false): void {
  const { total, boosted } = state.reactionTotals
  state.reactionTotals = { total: total + 1, boosted: boosted + Number(isBoosted) }
  room.changed()
}
