/*
 * Sends the host's requests to start, pause and resume a cloud recording, and turns their outcomes
 * into state and toasts. A start is first checked on the page, then marked as being asked, and
 * ends in one of three ways: accepted, refused, or without an answer. The `start` field guards
 * this path and tells other parts that a start is open. Without an answer the outcome stays
 * uncertain and the server's status is asked for. A pause changes no recording state here beyond
 * the busy flag of its button.
 */
import { type AnyRecord, textOf } from '@protocol/fields'
import { refusalIn, type ApiError } from '@/lib/api/ApiError'
import { limitSignal } from '@/lib/async/limitSignal'
import { wait } from '@/lib/async/wait'
import { text, translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import { toast } from '@/lib/toasts/toast'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { askAsManager, roomKeyOf } from '../roomRequests'
import { recoveryReasonIn, withSid } from './applyRecordingStatus'
import { recordingPolicyOf } from './recordingPolicy'
import { isRecordingStopping, recheckOf, recordingOf } from './recordingState'
import { rememberStopGrant } from './stop/stopGrants'

const RECORDING_START_TIMEOUT_MS = 30_000
const RECORDING_START_SAFETY_MS = 60_000
/**
 * These come on top of the first request, so a start is asked for at most four times.
 */
const RECORDING_START_MAX_RETRIES = 3
const RECORDING_START_RETRY_DELAY_MS = 2_000
const RECORDING_PAUSE_TIMEOUT_MS = 15_000

const PAUSE_REFUSALS: Readonly<Record<string, string>> = {
  unsupported_mode: text("This recording mode doesn't support pausing."),
  not_ready: text('Recording is still starting up — try again in a moment.'),
  not_recording: text('No active recording to pause.'),
}

/** All recordings of one page are parts of one group in the library. */
const groupOf = studioPart((studio) => ({ sessionGroupId: `${roomKeyOf(studio)}-${Date.now()}` }))

const tell = (title: string, description: string, variant?: 'destructive') =>
  void toast(translate(title), { description: translate(description), variant })

const roomFields = (studio: Studio) => ({
  meetingId: roomKeyOf(studio),
  admissionGrant: getLiveAdmissionGrant(roomKeyOf(studio)) ?? undefined,
})

/** If no recording can start now, tells the host why. False if one can. */
function refuseStart(studio: Studio): boolean {
  // The first reason that fits is the one told, so a recording that is still saving hides the
  // others.
  const state = recordingOf(studio).get()
  const unavailable = (why: string) => tell(text('Recording unavailable'), why, 'destructive')
  if (isRecordingStopping(state))
    tell(
      text('Your previous recording is still saving'),
      text('You can record again as soon as it finishes.'),
    )
  else if (!state.isAvailable) unavailable(text('Recording is temporarily unavailable.'))
  else if (studio.entry.get().room.record.allowRecording === false)
    unavailable(text('Recording is disabled for this room.'))
  else if (!recordingPolicyOf(studio).get().isAllowed)
    unavailable(text('Recording is switched off in the preset of this room.'))
  else return false
  return true
}

/**
 * Repeats only a refusal marked as retryable that doesn't speak of a recovery. Silence is thrown
 * on at once, since the server may have started the recording. One signal covers all the tries, so
 * the repeats don't extend the deadline.
 */
async function requestStart(studio: Studio, signal: AbortSignal | undefined): Promise<AnyRecord> {
  const body = {
    ...roomFields(studio),
    ...groupOf(studio),
    channelName: roomKeyOf(studio),
    recordingLayout: 'speaker-top',
    muteNotificationSounds: studioSettings.get().muteNotificationSoundsWhileRecording,
  }
  for (let retries = 0; ; retries += 1) {
    try {
      // The `await` is needed: without it a rejection would pass by the `catch`, and nothing would
      // be repeated.
      return await askAsManager(studio, '/recording/start', { body, signal, failsOn: 'unconfirmed' })
    } catch (error) {
      const answer = refusalIn(error)?.payload
      if (!answer?.retryable || recoveryReasonIn(answer) || retries === RECORDING_START_MAX_RETRIES)
        throw error
      await wait(RECORDING_START_RETRY_DELAY_MS, signal)
    }
  }
}

/**
 * Shows the recording at once instead of waiting for the next status. The raised `startCount`
 * discards status questions still under way, and `isLocallyConfirmed` protects the id until the
 * server confirms it.
 */
function takeStart(studio: Studio, answer: AnyRecord) {
  rememberStopGrant(studio, answer)
  recordingOf(studio).update((state) => ({
    ...withSid(state, textOf(answer.sid) || null),
    isRecording: true,
    isLocallyConfirmed: true,
    start: null,
    startCount: state.startCount + 1,
    startedAt: Date.now(),
    recoveryReason: null,
  }))
  const room = studio.room.get()
  room.emitRecordingUpdate(true, 'cloud')
  if (answer.sttSkippedReason === 'capacity' && room.markSttSkippedSeen?.(String(answer.sttSkippedAt))) {
    tell(
      text('Live transcription temporarily unavailable'),
      text(
        'Live captions could not start due to high platform demand. A full transcript will still be generated after the recording.',
      ),
    )
  }
}

function takeRefusal(studio: Studio, { payload, message, code }: ApiError) {
  // Somebody pressed "Stop" during the start. That is no failure.
  if (code === 'recording_stopped') return recordingOf(studio).patch({ start: null })
  logger.error('[Studio] Recording failed:', message)
  // A refusal that is still retryable after the last try counts as a recovery as well, with its
  // message as the reason. That keeps automatic recording from taking the page for idle.
  const recoveryReason = recoveryReasonIn(payload) ?? (payload.retryable ? message : null)
  recordingOf(studio).patch({ start: null, recoveryReason })
  const isExplained = !!(payload.message ?? payload.error)
  const recovery = isExplained
    ? message
    : text('A previous recording is being recovered. Please retry shortly.')
  if (recoveryReason) tell(text('Recording Recovery In Progress'), recovery)
  else tell(text('Recording Failed'), message, 'destructive')
}

/** No answer doesn't mean that nothing is recorded, so this asks the server. */
function takeSilence(studio: Studio, error: unknown, hasTimedOut: boolean, askedAt: number) {
  // While `start` is "uncertain", automatic recording holds back, but the host may try again,
  // since only "asking" blocks a new start.
  const recording = recordingOf(studio)
  recording.patch({ start: 'uncertain' })
  // Clears nothing but its own uncertainty: a newer start has set "asking", and an accepted one
  // null.
  const settle = () => recording.get().start === 'uncertain' && recording.patch({ start: null })
  // Measured from the request: after a timeout at 30 s, another 30 s remain of the 60.
  setTimeout(settle, askedAt + RECORDING_START_SAFETY_MS - Date.now())
  if (hasTimedOut) logger.warn('[Studio] Recording start timed out after', RECORDING_START_TIMEOUT_MS, 'ms')
  else logger.error('[Studio] Recording error:', error)
  // The page has already learned that a recording runs, so a warning would only confuse.
  if (recording.get().isRecording) return
  recheckOf(studio).emit()
  if (!hasTimedOut) return tell(text('Recording Error'), text('Failed to start recording'), 'destructive')
  tell(
    text('Check your recording'),
    text('Recording could not be confirmed. Check the recording control before trying again.'),
  )
}

/** Starts the cloud recording; returns whether it has started. */
export async function startCloudRecording(studio: Studio): Promise<boolean> {
  const recording = recordingOf(studio)
  if (recording.get().start === 'asking') return false
  // Old notices go even if the start is then refused; the refusal brings its own toast.
  recording.patch({ notice: null })
  if (refuseStart(studio)) return false
  // Set before the first `await`, so that a second click finds it and returns.
  recording.patch({ start: 'asking' })
  studio.session.patch({ isRecordingStarting: true })
  const askedAt = Date.now()
  const deadline = limitSignal(undefined, RECORDING_START_TIMEOUT_MS)
  try {
    takeStart(studio, await requestStart(studio, deadline))
    return true
  } catch (error) {
    const refusal = refusalIn(error)
    // A refusal is an answer, so the recording surely didn't start through it. Any other error
    // leaves that open.
    if (refusal) takeRefusal(studio, refusal)
    else takeSilence(studio, error, !!deadline?.aborted, askedAt)
    return false
  } finally {
    studio.session.patch({ isRecordingStarting: false })
  }
}

/** Pauses or resumes. The change itself arrives with the room's state. */
export async function toggleRecordingPause(studio: Studio, action: 'pause' | 'resume'): Promise<void> {
  const recording = recordingOf(studio)
  if (recording.get().isTogglingPause) return
  recording.patch({ isTogglingPause: true })
  try {
    const request = {
      body: roomFields(studio),
      failsOn: 'unconfirmed',
      timeoutMs: RECORDING_PAUSE_TIMEOUT_MS,
    } as const
    await askAsManager(studio, `/recording/${action}`, request)
  } catch (error) {
    const refusal = refusalIn(error)
    if (!refusal) logger.error(`[Studio] Recording ${action} failed:`, error)
    // The answer was lost, but the room's state shows that the change was made.
    const { isRecording, recordingStatus } = studio.room.get().recording
    // For "pause" the status must be "paused", for "resume" anything else, and the room must still
    // be recording. A refusal skips this test, because there the server has answered.
    if (!refusal && isRecording && (recordingStatus === 'paused') === (action === 'pause')) return
    // Stays null without an answer, which leads to the text about the network. A refusal whose
    // reason isn't in the table gets the general text.
    const reason = refusal && (PAUSE_REFUSALS[textOf(refusal.payload.reason)] ?? text('Please try again.'))
    toast.error(
      action === 'pause' ? translate("Couldn't pause recording") : translate("Couldn't resume recording"),
      { description: translate(reason ?? text('Network error. Please try again.')) },
    )
  } finally {
    // Runs after the early return above as well, so the button comes free in either case.
    recording.patch({ isTogglingPause: false })
  }
}
