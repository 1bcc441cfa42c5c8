import { translate } from '@/lib/language/translate'
import { showToast, toast } from '@/lib/toasts/toast'
import { service } from '../places/service'
import type { Studio } from '../state/Studio'
import { watch } from '../state/watch'
import { followAudioProcessing, REFRESH_FAILURE } from './audioProcessing'
import { followCameraHealth } from './cameraNotices'
import { followMicrophoneHealth } from './microphoneNotices'

/** Errors about which a device's own notice informs already. */
const DEVICE_ERRORS =
  /access denied|switch microphone|switch camera|device may be unavailable|halvo-mic-acquire-timeout|microphone access timed out/i

function followSessionErrors({ media }: Studio, signal: AbortSignal): void {
  const tellError = (error: string | null) => {
    const { joined, mediaConnectionLost } = media.get()
    // Without the media connection, the page as a whole says what is wrong.
    if (!error || !joined || mediaConnectionLost) return
    if (DEVICE_ERRORS.test(error) || REFRESH_FAILURE.test(error)) return
    toast.error(translate(error.includes('mute state') ? 'Microphone problem' : 'Connection problem'), {
      description: translate(error),
      duration: 6_000,
    })
  }
  const tellNoDevices = (reason: string | null) =>
    reason &&
    showToast({
      title: translate('You joined without mic or camera'),
      description: translate(reason),
      duration: 15_000,
    })
  watch(media, ({ error }) => error, tellError, signal)
  watch(media, ({ captureUnavailableReason }) => captureUnavailableReason, tellNoDevices, signal)
}

/** Turns the session's troubles into notices, each once for as long as the trouble lasts. */
export function followDeviceHealth(studio: Studio, signal: AbortSignal): void {
  followCameraHealth(studio, signal)
  followMicrophoneHealth(studio, signal)
  followSessionErrors(studio, signal)
  followAudioProcessing(studio, signal)
}

export default service(followDeviceHealth)
