import { onNativeAnsFallback } from '@/realtime/local-media/microphone/denoiser/aiDenoiser'
import { isMicrophoneDucked, microphoneVolumeFor } from '@/realtime/playback/microphoneDucking'
import { hasAudioProcessingChanged, type StudioSettings } from '@/realtime/settings/studioSettings'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Microphone } from './Microphone'

/** Applies every change of the audio settings, from the first ones on, to the live microphone until the signal aborts. */
export function followAudioSettings(
  { slot, actions }: Microphone,
  first: StudioSettings,
  signal: AbortSignal,
): void {
  let settings = first
  const applyVolume = () => slot.track?.setVolume(microphoneVolumeFor(settings.inputVolume))
  const stopDucking = isMicrophoneDucked.subscribe(applyVolume)
  const follow = () => {
    const before = settings
    settings = studioSettings.get()
    if (settings.inputVolume !== before.inputVolume) applyVolume()
    if (settings.noiseSuppressionLevel !== before.noiseSuppressionLevel) {
      void actions.setNoiseSuppressionLevel(settings.noiseSuppressionLevel)
    }
    if (hasAudioProcessingChanged(before, settings)) void actions.refreshAudioProcessing()
  }
  const stopFollowing = studioSettings.subscribe(follow)
  follow()
  // After the denoiser has failed, a reopened microphone uses the browser's noise suppression.
  const stopListening = onNativeAnsFallback(() => void actions.refreshAudioProcessing())
  signal.addEventListener('abort', () => {
    stopFollowing()
    stopDucking()
    stopListening()
  })
}
