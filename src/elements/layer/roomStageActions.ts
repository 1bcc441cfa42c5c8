/*
 * Turns the state of one room into the actions that element renderers call. Votes, clicks, spins
 * and bids go through the room's own functions, auction questions and purchase notices through its
 * socket, and lead forms through the API client.
 */
import { apiClient } from '@/lib/api/apiClient'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { readLeadReward } from '../records/lead-form/leadReward'
import { fillBallot } from '../records/poll'
import type { AuctionLink, ElementStageActions } from './ElementStage'

/** Also on "connect": a notice may have been missed while the connection was down. */
const STANDING_EVENTS = ['auction:standing-changed', 'connect'] as const

export const auctionLink = ({
  socket,
  meetingId,
}: Pick<MeetingStateValue, 'socket' | 'meetingId'>): AuctionLink => ({
  // `meetingId` is spread in last, so it wins over one in the payload.
  ask: (name, payload) => emitRoomRequest(socket, name, { ...payload, meetingId: meetingId ?? '' }),
  onStandingChanged(listener) {
    for (const event of STANDING_EVENTS) socket?.on(event, listener)
    // Needs the same listener and socket as the subscription, which this closure keeps.
    return () => STANDING_EVENTS.forEach((event) => socket?.off(event, listener))
  },
})

/** What everybody in a room can do with its live elements. */
export function roomStageActions(room: MeetingStateValue): ElementStageActions {
  const submitLeadLater: ElementStageActions['submitLeadLater'] = (participantName) => {
    // Read when the submitter is made, not when the form is sent, so a submitter made during the
    // session keeps its grant for later.
    const admissionGrant = getLiveAdmissionGrant(room.meetingId ?? '')
    return async ({ id }, formData, consent) => {
      const sent = { leadCaptureId: id, formData, ...consent, admissionGrant, participantName }
      return readLeadReward(await apiClient.entities.LeadSubmission.create(sent))
    }
  }
  return {
    async vote({ id, data }, optionIndices) {
      const outcome = await room.emitPollVote(id, fillBallot(data, optionIndices))
      if (outcome.ok) return
      // A refusal may name its cause in either field; `code` is preferred.
      const { code, reason } = outcome as { code?: string; reason?: string }
      throw Object.assign(new Error(outcome.error), { code: code ?? reason })
    },
    clickCta: ({ id }) => room.emitCtaClick(id),
    clickProduct: ({ id }, productId) => room.emitProductClick(productId, id),
    spin: ({ id }, plan) => room.emitSpinWheelSpin(id, plan),
    // Makes a new submitter for each form, so the grant is the one held at the moment of sending.
    submitLead: (...lead) => submitLeadLater()(...lead),
    submitLeadLater,
    bid: room.emitAuctionBid,
    auction: auctionLink(room),
    bindOrder: room.bindCheckoutOrder,
    // Not awaited: the caller learns nothing of the outcome.
    notifyOfPurchase: (orderId, notice) =>
      void emitRoomRequest(room.socket, 'checkout:host-notice', { orderId, notice }),
    renewWebOverlayToken: room.renewWebOverlayToken,
  }
}
