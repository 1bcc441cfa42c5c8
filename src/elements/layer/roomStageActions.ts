import { apiClient } from '@/lib/api/apiClient'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import type { ElementStageActions } from './ElementStage'

/** What everybody in a room can do with its live elements. */
export function roomStageActions(room: MeetingStateValue): ElementStageActions {
  return {
    async vote({ id }, optionIndices) {
      const outcome = await room.emitPollVote(id, optionIndices)
      if (outcome.ok) return
      const { code, reason } = outcome as { code?: string; reason?: string }
      throw Object.assign(new Error(outcome.error), { code: code ?? reason })
    },
    clickCta: ({ id }) => room.emitCtaClick(id),
    clickProduct: ({ id }, productId) => room.emitProductClick(productId, id),
    spin: ({ id }, plan) => room.emitSpinWheelSpin(id, plan),
    async submitLead({ id }, formData) {
      const admissionGrant = getLiveAdmissionGrant(room.meetingId ?? '')
      await apiClient.entities.LeadSubmission.create({ leadCaptureId: id, formData, admissionGrant })
    },
    bid: room.emitAuctionBid,
    bindOrder: room.bindCheckoutOrder,
    notifyOfPurchase: (orderId, notice) => room.socket?.emit('checkout:host-notice', { orderId, notice }),
    renewWebOverlayToken: room.renewWebOverlayToken,
  }
}
