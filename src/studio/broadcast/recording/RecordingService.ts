import { createStillWanted } from '@/lib/async/stillWanted'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { hasAudibleRecordingAudio } from '@/realtime/engine/health/recordingAudio'
import { service } from '../../places/service'
import type { Studio } from '../../state/Studio'
import { watch, watchAll } from '../../state/watch'
import { followRecordingStatus } from './followRecordingStatus'
import { startCloudRecording } from './recordingActions'
import { recordingPolicyOf } from './recordingPolicy'
import { isRecordingStopping, recordingOf } from './recordingState'

const AUDIO_CHECK_MS = 1_000
const RECORDING_AUDIO_WARNING_GRACE_MS = 10_000

/** Warns the host when the recording has heard nothing for a while. */
export function watchRecordingAudio(studio: Studio, signal: AbortSignal): void {
  const { role, room, media } = studio
  const recording = recordingOf(studio)
  const watches = createStillWanted(signal)
  const listen = (listening: AbortSignal) => {
    let heardAt = Date.now()
    const timer = setInterval(() => {
      const audio = media.get().getRecordingAudioPublicationState()
      const { localMuted } = audio
      // While the host's microphone is on, only the host's own sound counts: a host who isn't heard
      // must know, even if others are.
      const counted = localMuted ? audio : { ...audio, remoteUsers: [] }
      if (hasAudibleRecordingAudio(counted)) heardAt = Date.now()
      if (Date.now() - heardAt < RECORDING_AUDIO_WARNING_GRACE_MS) recording.patch({ audioWarning: null })
      else if (recording.get().audioWarning?.localMuted !== localMuted)
        recording.patch({ audioWarning: { localMuted } })
    }, AUDIO_CHECK_MS)
    listening.addEventListener('abort', () => {
      clearInterval(timer)
      recording.patch({ audioWarning: null })
    })
  }
  const read = () => {
    const { isRecording, recordingStatus } = room.get().recording
    return { isHeard: role.get().isHost && isRecording && !recordingStatus }
  }
  watchAll([room], read, ({ isHeard }) => (isHeard ? listen(watches.begin()) : watches.end()), signal)
}

/** Starts the recording of a room that asks for it: a meeting's at once, a webinar's or stream's when it goes live. */
export function recordAutomatically(studio: Studio, signal: AbortSignal): void {
  const { role, room } = studio
  const recording = recordingOf(studio)
  const policy = recordingPolicyOf(studio)
  const tried = new Set<string>()
  const readDue = () => {
    const state = recording.get()
    const { snapshot, isLiveStreaming, recording: shared, hostControls } = room.get()
    const launchedAt = snapshot?.webinarLaunchedAt ?? 0
    const isOnAir = !role.get().isWebinarLike || launchedAt > 0 || isLiveStreaming
    const since = Math.max(launchedAt, hostControls.recordsSince ?? 0)
    // A recording of the rehearsal, or of the patient before, doesn't count. One during the event does,
    // so that after a host's stop nothing starts again, not even after a reload.
    const wasRecorded = shared.isRecording || (shared.recordedAt ?? 0) > since
    const isIdle =
      state.isStatusChecked && !state.start && !state.recoveryReason && !isRecordingStopping(state)
    const isDue = policy.get().startsByItself && role.get().isHost && isOnAir && !wasRecorded && isIdle
    // The room's next event may begin while the host stays, and is then recorded as well.
    const session = hostControls.recordsByItself ? (hostControls.__policySessionId ?? '') : ''
    return { session, since, isDue }
  }
  const start = async ({ session, since, isDue }: ReturnType<typeof readDue>) => {
    if (!isDue || tried.has(`${session} ${since}`)) return
    for (const asked of [session, '']) tried.add(`${asked} ${since}`)
    if (!(await startCloudRecording(studio))) return
    toast(translate('Recording started automatically'), {
      description: translate('This room is set to record. You can pause or stop at any time.'),
    })
  }
  watchAll([room, recording, policy], readDue, (due) => void start(due), signal)
}

/** When a recording ends by itself, only the room's snapshot tells why. */
function askWhyItEnded(studio: Studio, signal: AbortSignal) {
  let wasRecording = false
  const onChange = (isRecording: boolean) => {
    if (wasRecording && !isRecording && !recordingOf(studio).get().pendingStop)
      void studio.room.get().refreshSnapshot()
    wasRecording = isRecording
  }
  watch(studio.room, ({ recording }) => recording.isRecording, onChange, signal)
}

/** What runs on the page of somebody who may record. */
export default service((studio, signal) => {
  followRecordingStatus(studio, signal)
  watchRecordingAudio(studio, signal)
  recordAutomatically(studio, signal)
  askWhyItEnded(studio, signal)
})
