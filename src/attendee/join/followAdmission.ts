import { type AnyRecord, idText, numberOrNull, textOf } from '@protocol/fields'
import { admissionPollInterval, admissionRetryDelay } from '@/entry/event-gate/admissionPolling'
import { buildRefusalExitUrl } from '@/entry/links/registration/refusalExitUrl'
import type { Reply } from '@/lib/api/requestJson'
import { askAgain } from '@/lib/async/askAgain'
import { text } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { safeLink } from '@/lib/safety/safeLink'
import { clearRegistrationSwitchBack } from '@/realtime/room/credentials/registration/registrationSwitchBack'
import { clearViewerSeatHandoff, getViewerSeatHandoff } from '@/realtime/room/credentials/viewerSeatHandoff'
import { readViewerAdmissionToken, storeViewerAdmissionToken } from '../identity/viewerCredentials'
import {
  isAwaitingApproval,
  isBusyStatus,
  judgeViewerAdmission,
  requestAdmission,
  type Verdict,
} from './admission'
import { webinarEndedUrl, webinarWaitingRoomUrl } from './exitAddresses'
import type { Obstacle, ViewerSession } from './ViewerSession'

/** The exit page for a registration whose seat another device has. */
export const seatExitUrl = ({ attendee, wasAdmitted }: ViewerSession): string =>
  buildRefusalExitUrl({ roomId: attendee.roomId, reason: wasAdmitted() ? 'seat-moved' : 'seat-in-use' })

function readPlaybackUrl(value: unknown): string | null {
  const address = textOf(value)
  return safeLink(address.startsWith('/') ? window.location.origin + address : address)
}

function takeSeat({ attendee, state }: ViewerSession, answer: AnyRecord): void {
  clearRegistrationSwitchBack()
  storeViewerAdmissionToken(attendee.roomId, attendee.webinarId, textOf(answer.admissionToken))
  clearViewerSeatHandoff(attendee.viewerSessionId)
  const heartbeats = (state.get().seat?.heartbeats ?? 0) + 1
  const seat = { playbackUrl: readPlaybackUrl(answer.playbackUrl), heartbeats }
  // The first answer with a seat clears the obstacle. Later ones come from the media token's
  // requests, which also clear them.
  state.patch(state.get().seat ? { seat } : { seat, obstacle: null })
}

function findWayOut(session: ViewerSession, verdict: Verdict, answer: AnyRecord): string | null {
  if (verdict.is === 'seat-in-use') return seatExitUrl(session)
  if (verdict.is !== 'ended') return null
  const endedWebinarId = idText(answer.webinarId)
  return webinarEndedUrl({ ...session.attendee, endedWebinarId })
}

function obstacleOf(verdict: Verdict, answer: AnyRecord): Obstacle {
  const emailsEnabled = answer.registrationEmailsEnabled
  if (verdict.is === 'waiting') return verdict
  if (verdict.is === 'refused') return { ...verdict, emailsEnabled, webinarId: idText(answer.webinarId) }
  if (verdict.is === 'password' || verdict.is === 'sign-in') return { is: verdict.is }
  const message = textOf(answer.message) || text('Could not join this webinar.')
  return { is: 'refused', screen: 'not-let-in', message }
}

/**
 * Asks for a webinar's seat, and goes on asking as its heartbeat. Returns the function that asks at
 * once.
 */
export function followAdmission(session: ViewerSession): () => void {
  const { attendee, state, signal } = session
  let waitingPass = ''
  let busyAnswers = 0
  let heartbeatSeconds: number | null = null
  let isRoomKnown = false

  const pace = (pending: boolean) => admissionPollInterval({ pending, heartbeatSeconds })
  /** Somebody who watches goes on watching while the server is in trouble. */
  const bear = (reason: 'letting-in' | 'reconnecting') => {
    if (!state.get().seat) state.patch({ obstacle: { is: 'waiting', reason } })
    return pace(!session.wasAdmitted())
  }

  function onAnswer(reply: Reply): number | null {
    if (isBusyStatus(reply.status)) {
      // Without a body, it was a proxy that answered for a server that is away.
      bear(reply.status === 503 && !reply.body ? 'reconnecting' : 'letting-in')
      return admissionRetryDelay({ retryAfterMs: reply.retryAfterMs, attempt: busyAnswers++ })
    }
    busyAnswers = 0
    const answer = reply.body ?? {}
    const verdict = judgeViewerAdmission(reply)
    // This page slept through the session's end, and leaves like the others: to the summary.
    if (verdict.is === 'ended' && session.wasAdmitted()) void session.leave('webinar_ended')
    const wayOut = signal.aborted ? null : findWayOut(session, verdict, answer)
    if (wayOut) session.goTo(wayOut)
    else if (answer.code === 'WEBINAR_WAITING_ROOM_REQUIRED')
      session.goTo(webinarWaitingRoomUrl(attendee), { replace: false })
    if (signal.aborted) {
      clearViewerSeatHandoff(attendee.viewerSessionId)
      return null
    }
    // Without a body, it was a proxy that answered: this is no refusal.
    if (reply.status >= 500 || !reply.body) return bear('reconnecting')

    // The room has got another link since this page looked it up.
    if (answer.code === 'WEBINAR_ROOM_NOT_FOUND' && isRoomKnown) {
      window.location.reload()
      return null
    }
    isRoomKnown ||= verdict.is === 'admitted' || verdict.is === 'waiting'
    heartbeatSeconds = numberOrNull(answer.heartbeatSeconds)
    waitingPass = verdict.is === 'admitted' ? '' : textOf(answer.waitingPass) || waitingPass
    if (verdict.is === 'admitted') takeSeat(session, answer)
    else state.patch({ seat: null, mediaToken: null, obstacle: obstacleOf(verdict, answer) })
    const isUnapproved = verdict.is === 'refused' && isAwaitingApproval(verdict.screen)
    return pace(verdict.is === 'waiting' || isUnapproved)
  }

  return askAgain({
    signal,
    ask() {
      const admissionToken =
        getViewerSeatHandoff(attendee.viewerSessionId) ??
        readViewerAdmissionToken(attendee.roomId, attendee.webinarId)
      return requestAdmission({ ...attendee, admissionToken, waitingPass }, signal)
    },
    onAnswer,
    onFailure(error) {
      logger.warn('[Viewer][Broadcast] Admission got no answer, asking again:', error)
      return bear('reconnecting')
    },
  })
}
