/*
 * Turns what an audience member does into messages on the room's socket, through closures that
 * share one room's socket, store and identity. Votes and bids go out as requests whose answer is
 * returned to the caller, while clicks, reactions and effects are emitted without waiting. Raising
 * or lowering hands and stepping away go through pressRoomControl, and the hand actions also pass
 * the change to make in the local list. Reactions and effects waiting in the store leave it
 * through the two drain methods.
 */
import { idText } from '@protocol/fields'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import { getServerNow } from '../../socket/serverClock'
import { ownSourceRoomId } from '../breakouts/followBreakouts'
import type { RoomCore } from '../RoomCore'
import type { RoomState } from '../state/RoomState'
import { currentScope } from '../state/stages'
import { pressRoomControl } from './presses'
import type { AudienceActions } from './RoomActions'

/** What everybody may do: react, raise a hand, vote, bid. */
export function createAudienceActions(room: RoomCore): AudienceActions {
  const { socket, store, inputs, self } = room
  const { meetingId, participantId } = inputs
  // Returns an object to spread, so that outside a breakout the key is left out of the message
  // instead of being sent as undefined.
  const sourceOf = () => {
    const breakoutSourceRoomId = ownSourceRoomId(room)
    return breakoutSourceRoomId ? { breakoutSourceRoomId } : {}
  }
  // Reads and empties a waiting list in one step, so nothing is handed out twice: with two
  // reactions waiting, the first call returns both and the next returns an empty list. An empty
  // list causes no store write.
  const take = <Name extends 'pendingReactions' | 'pendingEffects'>(name: Name): RoomState[Name] => {
    const taken = store.getConfirmed()[name]
    if (taken.length > 0) store.set({ [name]: [] } as unknown as Pick<RoomState, Name>)
    return taken
  }
  // Takes the id first and the list second, so the result can serve directly as a change to
  // raisedHands or as the first step of raising a hand.
  const withoutHand = (id: string) => (hands: RoomState['raisedHands']) =>
    hands.filter((hand) => idText(hand.participantId) !== id)

  return {
    async emitPollVote(elementId, ballot) {
      const vote = { meetingId, elementId, ...ballot, stageScope: currentScope(room) }
      return emitRoomRequest(socket, 'meeting-state:poll-vote', vote)
    },
    emitProductClick(productId, elementId) {
      if (!elementId) return
      const click = { meetingId, elementId, stageScope: currentScope(room) }
      socket.emit('meeting-state:product-click', { ...click, ...(productId ? { productId } : {}) })
    },
    emitCtaClick: (elementId) =>
      socket.emit('meeting-state:cta-click', { meetingId, elementId, stageScope: currentScope(room) }),
    async emitAuctionBid(amount, sessionId) {
      const bid = { meetingId, amount, sessionId }
      const answer = await emitRoomRequest(socket, 'meeting-state:auction-bid', bid)
      // The default reason comes before the answer, so a reason in the answer replaces it. Check
      // accepted before reading reason, because an accepted bid without a reason also carries the
      // default.
      return { reason: 'not_connected', ...answer, accepted: answer.accepted === true }
    },
    emitReaction: (reaction) => socket.emit('meeting-state:reaction', { meetingId, reaction, ...sourceOf() }),
    emitEffect: (effectId) => socket.emit('meeting-state:effect', { meetingId, effectId, ...sourceOf() }),
    drainPendingReactions: () => take('pendingReactions'),
    drainPendingEffects: () => take('pendingEffects'),
    emitHandRaise() {
      const hand = { participantId, agoraUid: idText(self.agoraUid), name: self.name }
      // Dropping the person's earlier entry first keeps one hand per person. Raising again
      // therefore moves them to the end of the list with a new time.
      const raise = (hands: RoomState['raisedHands']) => [
        ...withoutHand(participantId)(hands),
        { ...hand, raisedAt: getServerNow() },
      ]
      const press = { key: `hand:${participantId}`, changes: { raisedHands: raise } }
      return pressRoomControl(room, 'meeting-state:hand-raise', hand, press)
    },
    emitHandLower: (id) =>
      pressRoomControl(
        room,
        'meeting-state:hand-lower',
        { participantId: id },
        { key: `hand:${id}`, changes: { raisedHands: withoutHand(id) }, quiet: true },
      ),
    emitHandsLowerAll: () =>
      pressRoomControl(room, 'meeting-state:hands-lower-all', {}, { changes: { raisedHands: () => [] } }),
    emitBRB: (isAway) =>
      pressRoomControl(
        room,
        'meeting-state:brb',
        { participantId, isAway, name: self.name },
        { key: `brb:${participantId}` },
      ),
    // Buyers often come back from a payment page before their connection does.
    bindCheckoutOrder(orderId) {
      // An empty or zero order id sends nothing. The answer is dropped, so the caller learns
      // nothing about the outcome.
      if (orderId) void emitRoomRequest(socket, 'checkout:bind-order', { orderId: String(orderId) })
    },
  }
}
