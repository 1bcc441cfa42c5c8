import { logger } from '@/lib/logging/logger'
import { isMobileRuntime, isNativeApp } from '@/lib/platform/device'
import { isAndroidApp } from '@/realtime/local-media/devices/microphoneChoice'
import { setExternalAudioInterruption } from '@/realtime/playback/stageAudio'
import type { Devices } from '../devices/installDevices'
import { replayRemoteAudio } from '../microphone/captureMicrophoneTrack'
import { followAudioInterruptions } from './followAudioInterruptions'
import { followDeviceChanges } from './followDeviceChanges'
import { ForegroundCheck } from './ForegroundCheck'

/** After this long in the background, the phone app's microphone looks alive but sends nothing. */
const BACKGROUND_REBUILD_MS = 5_000

/** Brings back what calls, alarms, the background and unplugged cables take away, until the signal aborts. */
export function followInterruptions(devices: Devices, signal: AbortSignal): void {
  const { engine, microphone } = devices
  const check = new ForegroundCheck(devices)

  function onSystemMute() {
    const isMuted = microphone.systemMutedSince.get() !== null
    // On Android a muted capture is the only sign of a call.
    if (isAndroidApp() && !microphone.heldBy.has('phone-call')) setExternalAudioInterruption(isMuted)
    if (!isMuted) return
    logger.warn('[Agora] Mic muted by OS (phone call / audio-focus loss)')
    // A computer's mute key also mutes the replacement, so a muted replacement is not replaced
    // again.
    if (isMobileRuntime() || !microphone.slot.isPublishing) check.schedule('mic-os-mute')
  }

  function onSystemReturn() {
    logger.warn('[Agora] OS returned the mic (call ended) - restoring audio')
    replayRemoteAudio()
    check.distrustMicrophone()
    check.schedule('mic-os-unmute')
  }

  const stops = [
    microphone.systemMutedSince.subscribe(onSystemMute),
    microphone.returnedBySystem.subscribe(onSystemReturn),
    engine.events.foregroundCheck.subscribe((reason) => check.schedule(reason)),
    engine.events.pageReturned.subscribe((awayMs) => {
      if (isNativeApp() && awayMs >= BACKGROUND_REBUILD_MS) check.distrustMicrophone()
    }),
  ]
  signal.addEventListener('abort', () => {
    for (const stop of stops) stop()
    check.cancel()
  })
  followAudioInterruptions(devices, signal)
  followDeviceChanges(devices, signal)
}
