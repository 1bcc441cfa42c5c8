import { onNativeAnsFallback } from '@/realtime/local-media/microphone/denoiser/aiDenoiser'
import { isMicrophoneDucked, microphoneVolumeFor } from '@/realtime/playback/microphoneDucking'
import { hasAudioProcessingChanged } from '@/realtime/settings/studioSettings'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Microphone } from './Microphone'

/** Applies every change of the audio settings to the live microphone, until the signal aborts. */
export function followAudioSettings({ slot, actions }: Microphone, signal: AbortSignal): void {
  let settings = studioSettings.get()
  const applyVolume = () => slot.track?.setVolume(microphoneVolumeFor(settings.inputVolume))
  const stopDucking = isMicrophoneDucked.subscribe(applyVolume)
  const stopFollowing = studioSettings.subscribe(() => {
    const before = settings
    settings = studioSettings.get()
    if (settings.inputVolume !== before.inputVolume) applyVolume()
    if (settings.noiseSuppressionLevel !== before.noiseSuppressionLevel) {
      void actions.setNoiseSuppressionLevel(settings.noiseSuppressionLevel)
    }
    if (hasAudioProcessingChanged(before, settings)) void actions.refreshAudioProcessing()
  })
  // After a failure of the denoiser, the same settings open a microphone with the browser's suppression.
  const stopListening = onNativeAnsFallback(() => void actions.refreshAudioProcessing())
  signal.addEventListener('abort', () => {
    stopFollowing()
    stopDucking()
    stopListening()
  })
}
