/*
 * Looks for a microphone that seems healthy but sends nothing, and asks for its recovery. Two
 * detectors work on the same judgeable track: one reads the client's send level, the other probes
 * the capture on a timer, except on iOS. Both report sound to the shared silence record.
 * Separately, user activity can have a missing microphone opened again.
 */
import { logger } from '@/lib/logging/logger'
import { isIosDevice } from '@/lib/platform/device'
import { wantsNoiseSuppression } from '@/realtime/local-media/microphone/audioProcessing'
import { getOriginMediaStreamTrack, readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import type { Engine } from '../core/Engine'
import { canSend } from '../devices/TrackSlot'
import { createSendLevelWatch } from '../health/createSendLevelWatch'
import { CaptureProbe, PROBE_INTERVAL_MS } from './CaptureProbe'
import type { Microphone } from './Microphone'

const NUDGE_PAUSE_MS = 30_000

/** The microphone, while its silence would be a fault. */
function judgeableTrack(engine: Engine, microphone: Microphone) {
  const { track, isPublished } = microphone.slot
  // The capture behind the track is examined because an ended, disabled or muted one explains the
  // silence by itself.
  const capture = getOriginMediaStreamTrack(track)
  const isInUse = canSend(engine) && isPublished && microphone.isWanted() && !microphone.isBusy()
  const delivers = capture?.readyState === 'live' && capture.enabled && !capture.muted
  // At an input volume of 0 silence is what the user asked for.
  return isInUse && delivers && !microphone.isInterrupted && studioSettings.get().inputVolume > 0
    ? track
    : null
}

/** Opens a microphone anew that looks healthy and sends nothing. Runs until the signal aborts. */
export function watchSilence(engine: Engine, microphone: Microphone, signal: AbortSignal): void {
  const { silence } = microphone
  const onSilence = () => void microphone.recover({ isSilent: true })
  const onSound = () => silence.confirmSound() && logger.info('[Agora] Microphone sound confirmed')

  const sendLevel = createSendLevelWatch({
    judgeableTrack: () => judgeableTrack(engine, microphone),
    readSendLevel: () => readSafely(() => engine.client?.getLocalAudioStats().sendVolumeLevel),
    // Noise suppression sends exact zeros for somebody who only listens.
    onSilent: () => !wantsNoiseSuppression(studioSettings.get()) && onSilence(),
    onHeard: onSound,
    onTick: () => silence.tick(),
  })
  // The attempts are passed as a function, so the probe reads the current count and not the one
  // from the start.
  const probe = new CaptureProbe({ attempts: () => silence.attempts, onSound, onSilence })
  // On iOS a second audio graph on the microphone disturbs the call's sound.
  const timer = isIosDevice()
    ? undefined
    : setInterval(() => probe.tick(judgeableTrack(engine, microphone)), PROBE_INTERVAL_MS)

  // Zero lets the first nudge through at once; later ones must be 30 seconds apart.
  let nudgedAt = 0
  const nudge = () => {
    // The visibility event also fires when the page is being hidden, and only the return should
    // count.
    if (document.hidden || !microphone.isWanted()) return
    probe.resume()
    if (!silence.isOpen || microphone.slot.track || Date.now() - nudgedAt < NUDGE_PAUSE_MS) return
    // Set before the request, so a burst of key presses starts just one.
    nudgedAt = Date.now()
    void microphone.reconcile('interaction')
  }
  for (const event of ['focus', 'pointerdown', 'keydown'])
    window.addEventListener(event, nudge, { signal, passive: true })
  document.addEventListener('visibilitychange', nudge, { signal })

  sendLevel.start()
  signal.addEventListener('abort', () => {
    sendLevel.stop()
    // On iOS there is no timer, and clearing undefined does nothing.
    clearInterval(timer)
    probe.close()
    silence.reset()
  })
}
