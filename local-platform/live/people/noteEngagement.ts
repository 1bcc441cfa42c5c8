import type { RoomCaller } from '../socket/roomCaller'

/** Tells the first time that somebody writes, votes, bids, orders or the like, so that a thousand reactions are one event. */
export function noteEngagement({
  live,
  room,
  participant,
}: Pick<RoomCaller, 'live' | 'room' | 'participant'>): void {
  if (participant.hasTakenPart) return
  participant.hasTakenPart = true
  live.platform.events.announce('participant.engaged', room.ownerId, {
    roomId: room.id,
    participantId: participant.person.participantId,
  })
}

/** Adds to the room's totals, by which a page that was away catches up. Effects and raised hands count as well. */
export function countReaction({ state, room }: RoomCaller, isBoosted = false): void {
  const { total, boosted } = state.reactionTotals
  state.reactionTotals = { total: total + 1, boosted: boosted + Number(isBoosted) }
  room.changed()
}
