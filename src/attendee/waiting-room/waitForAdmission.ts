/*
 * Keeps asking the server whether a guest may enter and turns each answer into one of three
 * results: a move to the Viewer, a move to an exit page, or a new entry in the live waiting state
 * that a page can show. The callbacks given to askAgain return the delay until the next request,
 * or null when asking is over. The waiting pass and the failure and busy counters live in the
 * closure of one waitForAdmission call, so separate waits do not share them.
 */
import { type AnyRecord, idText, textOf, trimmedTextOf } from '@protocol/fields'
import { admissionRetryDelay } from '@/entry/event-gate/admissionPolling'
import { buildRefusalExitUrl } from '@/entry/links/registration/refusalExitUrl'
import type { Reply } from '@/lib/api/requestJson'
import { askAgain } from '@/lib/async/askAgain'
import type { LiveRecord } from '@/lib/live/Live'
import { writeStorageItem } from '@/lib/platform/storage'
import { setViewerSeatHandoff } from '@/realtime/room/credentials/viewerSeatHandoff'
import { handOver } from '../identity/viewerAddress'
import { viewerSessionKey } from '../identity/viewerKeys'
import {
  type AdmissionRequest,
  isAwaitingApproval,
  judgeViewerAdmission,
  requestAdmission,
  type Verdict,
} from '../join/admission'
import { webinarEndedUrl } from '../join/exitAddresses'
import type { Obstacle } from '../join/ViewerSession'

const WAITING_ROOM_POLL_MS = 5_000
/**
 * The first two failures in a row leave the last known obstacle on the screen; the third replaces
 * it with "reconnecting".
 */
const ADMIT_FAILURES_BEFORE_RECONNECTING = 3

/** Why somebody is still in the waiting room. */
export interface Waiting {
  /** Null until the first answer that says anything. */
  obstacle: Extract<Obstacle, { is: 'waiting' | 'refused' }> | null
  /** The live room, once the server has named it. */
  roomId: string
  /** The host lets people in one by one. */
  isHeld: boolean
}

export const NOT_ASKED: Waiting = { obstacle: null, roomId: '', isHeld: false }

export interface Wait {
  guest: Omit<AdmissionRequest, 'waitingPass'>
  eventName: string
  viewerUrl: () => string
  state: LiveRecord<Waiting>
  signal: AbortSignal
  goTo: (address: string, options: { replace: boolean }) => void
}

/**
 * Stores the seat token and the session id before navigating, so both are in place by the time the
 * Viewer opens.
 */
function goToViewer({ guest, viewerUrl, goTo }: Wait, roomId: string, answer: AnyRecord): void {
  const { viewerSessionId, name } = guest
  setViewerSeatHandoff(viewerSessionId, textOf(answer.admissionToken))
  writeStorageItem('sessionStorage', viewerSessionKey(roomId), viewerSessionId)
  // Replaces this page in the history: going back would only lead into the session again.
  goTo(viewerUrl() + handOver({ viewerSession: viewerSessionId, viewerName: name }), { replace: true })
}

/**
 * Gives the address for somebody who has to leave this page, or null. Refusals other than the two
 * listed stay here and are shown as an obstacle.
 */
function findExit({ guest, eventName }: Wait, verdict: Verdict, roomId: string): string | null {
  if (verdict.is === 'ended') return webinarEndedUrl({ ...guest, roomId, eventName })
  if (verdict.is === 'seat-in-use') return buildRefusalExitUrl({ roomId })
  const isTurnedAway =
    verdict.is === 'refused' && ['not-approved', 'registration-cancelled'].includes(verdict.screen)
  return isTurnedAway ? buildRefusalExitUrl({ roomId, reason: verdict.screen }) : null
}

/** Asks every few seconds until an attendee may watch or is refused. Call the answer to ask now. */
export function waitForAdmission(wait: Wait): () => void {
  const { guest, state, signal } = wait
  // Sent along with each request. It starts empty and is replaced whenever an answer brings a new
  // one.
  let waitingPass = ''
  let busyAnswers = 0
  let failures = 0

  // Serves both failed requests and answers without a usable verdict, so the two add up in one
  // count.
  function fail(): number {
    failures += 1
    if (failures >= ADMIT_FAILURES_BEFORE_RECONNECTING)
      state.patch({ obstacle: { is: 'waiting', reason: 'reconnecting' } })
    return WAITING_ROOM_POLL_MS
  }

  function onAnswer(reply: Reply): number | null {
    const answer = reply.body ?? {}
    const verdict = judgeViewerAdmission(reply)
    const namedRoom = trimmedTextOf(answer.roomId)
    // An answer need not name a room; the guest's own room then stands in.
    const exit = findExit(wait, verdict, namedRoom || guest.roomId)
    // The Viewer asks for a password or a sign-in itself.
    const goesOn = verdict.is === 'admitted' || verdict.is === 'password' || verdict.is === 'sign-in'
    if (exit) wait.goTo(exit, { replace: true })
    if (goesOn) goToViewer(wait, namedRoom || guest.roomId, answer)
    if (exit || goesOn) return null

    const isBusy = reply.status === 503 && answer.code === 'SERVER_BUSY'
    // Counts busy answers in a row. The first gives attempt 0 below and the second attempt 1; any
    // other answer starts the count again.
    busyAnswers = isBusy ? busyAnswers + 1 : 0
    waitingPass = textOf(answer.waitingPass) || waitingPass
    if (namedRoom) state.patch({ roomId: namedRoom })
    // Set but not cleared during a wait, so later answers without this code leave it true.
    if (answer.code === 'WEBINAR_WAITING_ROOM_REQUIRED') state.patch({ isHeld: true })
    if (verdict.is !== 'waiting' && verdict.is !== 'refused') return fail()

    failures = 0
    if (verdict.is === 'refused') {
      // The server's own message is passed on only for an event that was not found; other refusals
      // get an empty one.
      const message = verdict.screen === 'event-not-found' ? textOf(answer.message) : ''
      const { registrationEmailsEnabled: emailsEnabled, webinarId } = answer
      state.patch({ obstacle: { ...verdict, message, emailsEnabled, webinarId: idText(webinarId) } })
      // Somebody whose approval is pending may still get in, so asking goes on. Any other refusal
      // ends it.
      return isAwaitingApproval(verdict.screen) ? WAITING_ROOM_POLL_MS : null
    }
    state.patch({ obstacle: verdict })
    const { retryAfterMs } = reply
    return isBusy ? admissionRetryDelay({ retryAfterMs, attempt: busyAnswers - 1 }) : WAITING_ROOM_POLL_MS
  }

  return askAgain({
    signal,
    // Built anew for each request, so the latest waiting pass is the one that is sent.
    ask: () => requestAdmission({ ...guest, waitingPass }, signal),
    onAnswer,
    onFailure: fail,
  })
}
