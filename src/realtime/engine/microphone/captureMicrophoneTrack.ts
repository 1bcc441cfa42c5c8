import { TIMED_OUT, untilAborted, withDeadline } from '@/lib/async/withDeadline'
import { isIosDevice } from '@/lib/platform/device'
import { resolveAudioTrackConfig } from '@/realtime/local-media/microphone/audioProcessing'
import {
  applyAiDenoiser,
  detachAiDenoiser,
  getAudioEnvironment,
} from '@/realtime/local-media/microphone/denoiser/aiDenoiser'
import {
  isProcessedOtherwise,
  type OpenedMicrophone,
  openMicrophoneTrack,
  prepareMicrophoneCapture,
} from '@/realtime/local-media/microphone/openMicrophoneTrack'
import { captureError, startCaptureWithTimeout } from '@/realtime/local-media/publishing/boundedCapture'
import { closeTrackQuietly } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import { announceAudioEvent, REMOTE_AUDIO_REPLAY_EVENT } from '@/realtime/playback/audioEvents'
import { microphoneVolumeFor } from '@/realtime/playback/microphoneDucking'
import { resumeStageAudio } from '@/realtime/playback/stageAudio'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'

/** Longer than the limit of the capture itself, whose error says more. */
const RECOVERY_CAPTURE_TIMEOUT_MS = 12_000

/** What each microphone was opened with, as text to compare. */
const openedWith = new WeakMap<LocalAudioTrack, string>()

function wantedProcessing(media: MediaEngine) {
  const settings = studioSettings.get()
  const config = resolveAudioTrackConfig(settings, getAudioEnvironment(media))
  return { config, text: JSON.stringify([config, settings.bluetoothHeadsetMic]) }
}

/** Whether opening the microphone anew would change nothing about its sound. */
export const hasWantedProcessing = (media: MediaEngine, track: LocalAudioTrack): boolean =>
  openedWith.get(track) === wantedProcessing(media).text && !isProcessedOtherwise(track)

export function closeMicrophoneTrack(track: LocalAudioTrack): void {
  // Close the track first: without its denoiser it would send noise for a moment.
  closeTrackQuietly(track)
  detachAiDenoiser(track)
}

const closeLate = ({ track }: OpenedMicrophone) => closeMicrophoneTrack(track)

/** Lets remote sound play again after the system has paused it. */
export function replayRemoteAudio(): void {
  resumeStageAudio()
  announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT)
}

/**
 * Opens a microphone with the stored settings, its denoiser and its volume. An abort closes what
 * was opened. `onLate` is called when the device answers after the time limit.
 */
export async function captureMicrophoneTrack(
  media: MediaEngine,
  deviceId: string | null,
  signal: AbortSignal,
  onLate?: () => void,
): Promise<OpenedMicrophone> {
  await untilAborted(prepareMicrophoneCapture(media, studioSettings.get()), signal)
  const { config, text } = wantedProcessing(media)
  const opening = startCaptureWithTimeout(
    ['microphone'],
    () => openMicrophoneTrack(media, config, deviceId),
    (late) => {
      closeLate(late)
      onLate?.()
    },
  )
  const opened = await untilAborted(opening, signal, closeLate)
  const { noiseSuppressionLevel, inputVolume } = studioSettings.get()
  openedWith.set(opened.track, text)
  if (opened.takesDenoiser) applyAiDenoiser(media, opened.track, noiseSuppressionLevel)
  opened.track.setVolume(microphoneVolumeFor(inputVolume))
  // iOS pauses the page's sound when a capture starts.
  if (isIosDevice()) replayRemoteAudio()
  return opened
}

/** The same for a recovery, with a limit that holds even if the browser hides the permission. */
export async function captureMicrophoneWithRecoveryTimeout(
  ...request: Parameters<typeof captureMicrophoneTrack>
): Promise<OpenedMicrophone> {
  const opened = await withDeadline(
    captureMicrophoneTrack(...request),
    RECOVERY_CAPTURE_TIMEOUT_MS,
    closeLate,
  )
  if (opened !== TIMED_OUT) return opened
  const message = `Microphone capture did not settle within ${RECOVERY_CAPTURE_TIMEOUT_MS}ms; retrying recovery.`
  throw captureError('MIC_RECOVERY_CAPTURE_TIMEOUT', message)
}
