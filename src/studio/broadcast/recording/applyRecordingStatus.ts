/*
 * Turns one answer of the server about the recording into the page's next state, changing nothing
 * in place. The order of the cases decides: a stop under way comes first, then a running
 * recording, a recovery, a report that was dropped, and last an idle room. Fields that a case
 * doesn't name, such as `start` and `startCount`, carry over from the state before. A change of id
 * goes through one helper that also decides whether the notice on the page still fits.
 */
import { type AnyRecord, textOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { normalizeRecordingState } from '@/realtime/room/records/session/recordingState'
import type { CloudRecordingState } from './recordingState'
import { STOP_TEXTS } from './stop/stopOutcome'

const STOPPED_NOTICE = { kind: 'stopped', message: STOP_TEXTS.stopped } as const
const IDLE = { isRecording: false, isServerStopping: false } as const

/** Why an answer says that the server is recovering a recording; null when it does not. */
export function recoveryReasonIn(answer: AnyRecord): string | null {
  if (answer.recovering !== true && answer.recordingStatus !== 'recovering') return null
  return textOf(answer.recoveryReason) || textOf(answer.reason) || 'recording-recovery'
}

/** Sets the recording's id. A notice about an earlier recording is dropped. */
export function withSid(state: CloudRecordingState, sid: string | null): CloudRecordingState {
  if (sid === state.sid) return state
  const { notice } = state
  // A notice without an id counts as being about the new one, but a "stopped" notice belongs to
  // the past. With a notice about "s1", the id "s2" drops it, while a null id keeps it.
  const isOfAnother = notice?.kind === 'stopped' || (notice?.sid ?? sid) !== sid
  const isOutdated = sid !== null && isOfAnother
  return { ...state, sid, canRetryStop: false, notice: isOutdated ? null : notice }
}

/**
 * The server has the stop in hand here, so `pendingStop` is cleared and the page no longer repeats
 * its own.
 */
function whileStopping(state: CloudRecordingState, answer: AnyRecord): CloudRecordingState {
  const sid = textOf(answer.sid) || null
  const stopping = { ...withSid(state, sid), pendingStop: null, isServerStopping: true }
  // An automatic stop that is still pending leaves the recording running, hence `isRecording:
  // true`.
  if (answer.automaticStopPending) {
    const message = answer.stopFailed ? STOP_TEXTS.unconfirmed : STOP_TEXTS.automatic
    return { ...stopping, isRecording: true, canRetryStop: false, notice: { sid, message } }
  }
  return {
    ...stopping,
    isRecording: false,
    isLocallyConfirmed: false,
    canRetryStop: answer.canRetryStop === true,
    notice: answer.captureStopped ? { kind: 'stopped', message: STOP_TEXTS.saving } : stopping.notice,
  }
}

/** The page's state after the server's answer about the recording. */
export function applyRecordingStatus(
  before: CloudRecordingState,
  answer: AnyRecord,
  meetingStartedAt: unknown,
): CloudRecordingState {
  const recoveryReason = recoveryReasonIn(answer)
  const state = { ...before, recoveryReason, isAvailable: answer.recordingAvailable !== false }
  if (answer.automaticStopPending || answer.stopping || answer.recordingStatus === 'stopping') {
    return whileStopping(state, answer)
  }
  const sid = textOf(answer.sid) || null
  // An uncertain answer is withheld from the check for a running recording, so its other fields
  // can't make it count as one.
  const running = normalizeRecordingState(answer.uncertain ? null : answer, { meetingStartedAt })
  if (running.isRecording) {
    const { startedAt } = running
    return {
      ...withSid(state, sid),
      isRecording: true,
      isServerStopping: false,
      isLocallyConfirmed: false,
      startedAt,
    }
  }
  if (recoveryReason) return { ...withSid(state, sid), ...IDLE, isLocallyConfirmed: false }
  // A start this page has confirmed itself keeps its id and start time against such a report;
  // without that confirmation both are cleared.
  if (running.dropped) {
    logger.warn(`[Studio] Dropping phantom recording status (${running.reason})`)
    return { ...state, ...IDLE, ...(!state.isLocallyConfirmed && { sid: null, startedAt: null }) }
  }
  const idle = {
    ...state,
    ...IDLE,
    sid: null,
    startedAt: null,
    isLocallyConfirmed: false,
    canRetryStop: false,
  }
  // "uncertain": the server doesn't know whether the recording has stopped.
  if (answer.uncertain) return idle
  // Only somebody who has a notice before them or a stop open reads that the recording has
  // stopped. Otherwise it ends without a word.
  const isAwaited = state.notice !== null || state.pendingStop !== null
  return { ...idle, pendingStop: null, notice: isAwaited ? STOPPED_NOTICE : null }
}
