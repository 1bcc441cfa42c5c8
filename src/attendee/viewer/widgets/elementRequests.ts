/*
 * Turns what an attendee does with an element on stage into requests, bundled as the actions the
 * stage calls. Votes, clicks and leads go over HTTP with the attendee's identity in the body,
 * while orders, purchase notices and overlay tokens go over the room's socket. Votes, leads and
 * token requests let the caller await the outcome; clicks and order messages are sent without
 * waiting.
 */
import type { StageElement } from '@protocol/room/records'
import type { ElementStageActions } from '@/elements/layer/ElementStage'
import { readLeadReward } from '@/elements/records/lead-form/leadReward'
import { fillBallot } from '@/elements/records/poll'
import { refusalIn } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/text'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { viewerFields } from '../../identity/viewerCredentials'
import type { Attendee } from '../../join/ViewerSession'
import type { ViewerSocket } from '../../room/ViewerSocket'

/**
 * Status and wording must both match, since a 400 alone does not say that the vote was a repeat.
 * An error in which no refusal is found gives false.
 */
function isAlreadyVoted(error: unknown): boolean {
  const refusal = refusalIn(error)
  return refusal?.status === 400 && /already voted/i.test(refusal.message)
}

/** The vote belongs to the seat, not to the account. The poll's card expects this error code. */
async function submitViewerPollVote(
  attendee: Attendee,
  { id: pollId, data }: StageElement,
  optionIndices: number[],
) {
  // The media uid stands for the participant and is sent as a string. The ballot is spread last,
  // so its fields would win over any of the same name above.
  const body = {
    pollId,
    meetingId: attendee.roomId,
    sessionId: attendee.viewerSessionId,
    participantId: String(attendee.mediaUid),
    participantName: attendee.name || 'Viewer',
    ...fillBallot(data, optionIndices),
  }
  const request = { method: 'POST', body, token: null, fallbackText: 'Poll vote failed ({status})' }
  try {
    await requestJson(`/polls/${encodeURIComponent(pollId)}/vote`, request)
  } catch (error) {
    // Only a repeated vote gets a new error with the code; every other failure reaches the caller
    // as it came.
    throw isAlreadyVoted(error) ? Object.assign(new Error('Already voted'), { code: 'ALREADY_VOTED' }) : error
  }
}

/** What an attendee can do with the elements on stage. */
export function viewerElementActions(attendee: Attendee, socket: ViewerSocket): ElementStageActions {
  const meetingId = attendee.roomId
  // The options are spread last, so each caller can add its own fallbackText or keepalive to the
  // common request.
  const post = (action: string, fields: object, options: JsonRequest) =>
    requestJson(`/agora/meeting-state/${encodeURIComponent(meetingId)}/${action}`, {
      method: 'POST',
      body: { ...viewerFields(attendee), ...fields },
      ...options,
    })
  // The click may open another page, so `keepalive` completes the request. A failure is not shown.
  const reportClick = (action: string, fields: object) =>
    void post(action, { ...fields, participantId: String(attendee.mediaUid) }, { keepalive: true }).catch(
      () => undefined,
    )

  // Works in two steps: the call copies the attendee's identity at once, and the function it
  // returns sends the lead with that copy, even if the attendee's fields have changed in between.
  // The proof is spread after the consent, so no consent field can replace it.
  const submitLeadLater: ElementStageActions['submitLeadLater'] = () => {
    const proof = { ...viewerFields(attendee), participantName: attendee.name }
    return async ({ id }, fields, consent) => {
      const lead = { elementId: id, email: fields.email, fields, ...consent, ...proof }
      return readLeadReward(
        await post('lead-submit', lead, { fallbackText: 'Lead submit failed ({status})' }),
      )
    }
  }

  return {
    vote: (poll, optionIndices) => submitViewerPollVote(attendee, poll, optionIndices),
    clickCta: ({ id }) => reportClick('cta-click', { elementId: id }),
    clickProduct({ id }, productId) {
      // Without a product id no request goes out.
      if (productId) reportClick('product-click', { elementId: id, productId })
    },
    // Submitting at once is the same two steps with no pause between them.
    submitLead: (...lead) => submitLeadLater()(...lead),
    submitLeadLater,
    bindOrder(orderId) {
      if (orderId) void emitRoomRequest(socket, 'checkout:bind-order', { orderId })
    },
    notifyOfPurchase: (orderId, notice) =>
      void emitRoomRequest(socket, 'checkout:host-notice', { orderId, notice }),
    async awaitBreakout() {
      // In an async method this throw becomes a rejection, so the caller meets it where it awaits
      // the breakout.
      const message = text('People who only watch can’t be moved to a breakout room.')
      throw Object.assign(new Error(message), { code: 'NOT_POSSIBLE_HERE' })
    },
    async renewWebOverlayToken(elementId, url) {
      const answer = await emitRoomRequest(socket, 'meeting-state:web-overlay-token', {
        meetingId,
        elementId,
        url,
      })
      // A missing token becomes null, so the caller never has to deal with undefined.
      return answer.token ?? null
    },
  }
}
