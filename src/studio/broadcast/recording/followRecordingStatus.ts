/*
 * Asks the server again and again how the recording stands while the page is in the meeting, and
 * merges each answer into the shared recording state. The asking starts afresh when the join, the
 * meeting or the room's view of the recording changes, or when another part asks for a recheck.
 * Each applied answer may also send an open stop again, so asking and stopping drive each other
 * until the stop is settled. Further watchers on the same state fetch the grant for a later stop
 * and replace or remove notices in time. Everything ends with the given signal.
 */
import type { AnyRecord } from '@protocol/fields'
import { askAgain } from '@/lib/async/askAgain'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { askAsManager, roomKeyOf } from '../roomRequests'
import { applyRecordingStatus } from './applyRecordingStatus'
import { type CloudRecordingState, isRecordingStopping, recheckOf, recordingOf } from './recordingState'
import { stopCloudRecording } from './stop/stopCloudRecording'
import { fetchStopGrant } from './stop/stopGrants'
import { openStopNotice, STOP_UNCONFIRMED_AFTER_MS } from './stop/stopOutcome'

const STATUS_TIMEOUT_MS = 10_000
const CLOSE_PROBE_MS = 2_000
const CALM_PROBE_MS = 30_000
/** How long a host reads that a recording has stopped. */
const STOPPED_NOTICE_MS = 8_000

/**
 * A notice that is neither "rejected" nor "stopped" still waits for an outcome, so the next
 * question follows after 2 s instead of 30 s.
 */
function isUnsettled(state: CloudRecordingState): boolean {
  const { notice } = state
  return (
    isRecordingStopping(state) || (notice !== null && notice.kind !== 'rejected' && notice.kind !== 'stopped')
  )
}

/** Asks how the recording stands, at once and from then on. */
function probeRecordingStatus(studio: Studio, signal: AbortSignal, afterAnswer: () => void) {
  const recording = recordingOf(studio)
  const path = `/recording/status/${encodeURIComponent(roomKeyOf(studio))}`
  const nextDelayMs = () => (isUnsettled(recording.get()) ? CLOSE_PROBE_MS : CALM_PROBE_MS)
  const ask = async (): Promise<AnyRecord | null> => {
    // An answer to a question asked before a start knows nothing of that start. If the count was 0
    // when asking and is 1 now, the answer is discarded.
    const { startCount } = recording.get()
    const answer = await askAsManager(studio, path, { signal, timeoutMs: STATUS_TIMEOUT_MS })
    return recording.get().startCount === startCount ? answer : null
  }
  // A discarded answer changes nothing but `isStatusChecked`, which automatic recording waits for
  // and which needs a meeting that has begun.
  const onAnswer = (answer: AnyRecord | null) => {
    const { meetingStartedAt } = studio.room.get()
    recording.update((state) => ({
      ...(answer ? applyRecordingStatus(state, answer, meetingStartedAt) : state),
      isStatusChecked: !!meetingStartedAt,
    }))
    // This comes after the update, because the repeater reads the new state to see whether the
    // recording still runs.
    if (answer) afterAnswer()
    return nextDelayMs()
  }
  const askNow = askAgain({ signal, ask, onAnswer, onFailure: nextDelayMs })
  window.addEventListener('online', askNow, { signal })
}

/**
 * Sends an unanswered stop again while the recording goes on. Each failed stop leads to another
 * status and so back here, which is why this keeps a pause.
 */
function stopRepeater(studio: Studio) {
  // With this start value the first repeat needs no pause. The variable outlives a restart of the
  // asking, so restarts can't shorten the pause between repeats.
  let repeatedAt = -Infinity
  return () => {
    const { isRecording, pendingStop, sid, isStopInFlight } = recordingOf(studio).get()
    // Without an open stop the left side is undefined, which equals neither an id nor null. An
    // open stop for a recording without an id does match, null with null.
    if (!isRecording || pendingStop?.sid !== sid || isStopInFlight) return
    if (Date.now() - repeatedAt < CLOSE_PROBE_MS) return
    repeatedAt = Date.now()
    void stopCloudRecording(studio)
  }
}

function admitUnconfirmedStop(studio: Studio, signal: AbortSignal) {
  const recording = recordingOf(studio)
  const timers = createStillWanted(signal)
  watch(
    recording,
    ({ notice, pendingStop }) => (notice?.kind === 'checking' ? pendingStop : null),
    (command) => {
      if (!command) return timers.end()
      // The time counts from the command, not from when the notice appeared: with a limit of 45 s,
      // a notice that comes 10 s late has 35 s left.
      const dueAt = command.at + STOP_UNCONFIRMED_AFTER_MS
      void wait(dueAt - Date.now(), timers.begin()).then(
        (isDue) => isDue && recording.patch({ notice: openStopNotice(command, dueAt) }),
      )
    },
    signal,
  )
}

/** Removes the notice about a good end by itself, because it covers people on stage. */
function dropStoppedNotice(studio: Studio, signal: AbortSignal) {
  // The notice about saving is of the kind "stopped" too. It stays while the server is still
  // stopping, and the 8 s begin only after that.
  const recording = recordingOf(studio)
  const timers = createStillWanted(signal)
  watch(
    recording,
    (state) => (state.notice?.kind === 'stopped' && !isRecordingStopping(state) ? state.notice : null),
    (notice) => {
      if (!notice) return timers.end()
      void wait(STOPPED_NOTICE_MS, timers.begin()).then((isDue) => isDue && recording.patch({ notice: null }))
    },
    signal,
  )
}

/** Keeps the page's recording state in step with the server's. */
export function followRecordingStatus(studio: Studio, signal: AbortSignal): void {
  const { room, media } = studio
  const recording = recordingOf(studio)
  const probes = createStillWanted(signal)
  const repeatStop = stopRepeater(studio)
  const probe = () =>
    media.get().joined ? probeRecordingStatus(studio, probes.begin(), repeatStop) : probes.end()

  const forgetLastMeeting = () => recording.patch({ notice: null, isStatusChecked: false })
  watch(room, ({ meetingStartedAt }) => meetingStartedAt, forgetLastMeeting, signal)
  // The probe takes no argument from this. The values merely decide when it runs again, so a
  // changed id or recording flag brings a fresh question at once.
  const readCauses = () => {
    const { meetingStartedAt, recording: shared } = room.get()
    return { joined: media.get().joined, meetingStartedAt, isRecording: shared.isRecording, sid: shared.sid }
  }
  watchAll([room, media], readCauses, probe, signal)
  // Subscribes right here; what the abort calls is the function that `subscribe` returns.
  signal.addEventListener('abort', recheckOf(studio).subscribe(probe))
  watch(
    recording,
    ({ isRecording, sid }) => isRecording && sid,
    (sid) => void (sid && fetchStopGrant(studio, sid, signal)),
    signal,
  )
  admitUnconfirmedStop(studio, signal)
  dropStoppedNotice(studio, signal)
}
