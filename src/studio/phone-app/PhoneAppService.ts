import { applyStoredSpeakerOutput, setAudioSessionMeetingActive } from '@/lib/platform/audioSession'
import { service } from '../places/service'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'
import { syncNativePlaybackVolumes } from './syncNativePlaybackVolumes'

/**
 * If the page plays the sound, not the phone's engine, the phone must know that this is a call and
 * where to play it.
 */
function holdAudioSession({ media }: Studio, signal: AbortSignal): void {
  const hold = (isWebCall: boolean) =>
    isWebCall && void setAudioSessionMeetingActive(true).then(applyStoredSpeakerOutput)
  watch(media, ({ joined, nativeVoiceMode }) => joined && !nativeVoiceMode, hold, signal)
}

export default service((studio, signal) => {
  holdAudioSession(studio, signal)
  syncNativePlaybackVolumes(studio, signal)
})
