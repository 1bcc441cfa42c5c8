/*
 * Checks the capture of microphone and camera one second after being asked to, and reopens what
 * has died. When the page is hidden, the engine is not connected, a device is busy or a system
 * mute is still fresh, the check schedules itself again with one attempt less. There is one timer,
 * so a new request replaces the waiting one.
 */
import { logger } from '@/lib/logging/logger'
import { getOriginMediaStreamTrack, isTrackLive } from '@/realtime/local-media/surfaces/trackTools'
import type { LocalTrack } from '@/realtime/media/tracks'
import type { Devices } from '../devices/installDevices'
import { decideForegroundRecovery } from '../health/decideForegroundRecovery'
import { replayRemoteAudio } from '../microphone/captureMicrophoneTrack'

const CHECK_DELAY_MS = 1_000
const DEFAULT_ATTEMPTS = 10
/** A short mute by the system, for a notification or a voice assistant, ends by itself. */
const OS_MUTE_GRACE_MS = 8_000

const captureFacts = (track: LocalTrack | null) => ({
  hasTrack: track !== null,
  nativeEnded: track !== null && !isTrackLive(track),
  nativeMuted: getOriginMediaStreamTrack(track)?.muted === true,
})

/** Looks, a moment after the page or the connection is back, whether microphone and camera have survived. */
export class ForegroundCheck {
  readonly #devices: Devices
  #timer: ReturnType<typeof setTimeout> | undefined
  /** The microphone that is opened anew however healthy it looks: after an interruption it often sends nothing. */
  #distrusted: LocalTrack | null = null
  #returnedAt = 0

  constructor(devices: Devices) {
    this.#devices = devices
  }

  schedule(reason: string, attempts = DEFAULT_ATTEMPTS): void {
    // Repeated checks carry '-pending' on their reason, so they leave the time of return alone.
    if (reason === 'visibility-change' || reason === 'app-resume') this.#returnedAt = Date.now()
    this.cancel()
    // Ten attempts mean at most ten checks, since a repeat asked for by the last one arrives with
    // 0 and sets no timer.
    if (attempts > 0) this.#timer = setTimeout(() => this.#check(reason, attempts), CHECK_DELAY_MS)
  }

  cancel(): void {
    clearTimeout(this.#timer)
  }

  /** The next check opens the present microphone anew. */
  distrustMicrophone(): void {
    // The track is compared by identity, so the distrust ends by itself once the slot holds
    // another one.
    this.#distrusted = this.#devices.microphone.slot.track
  }

  #check(reason: string, attempts: number) {
    const { engine, microphone, camera } = this.#devices
    if (!engine.life.isLive || microphone.isInterrupted) return
    const checkAgain = () => this.schedule(`${reason.replace(/-pending$/, '')}-pending`, attempts - 1)
    const mutedSince = microphone.systemMutedSince.get()
    // Only a mute that began after the return is waited out. With a return at 10 s and a mute at
    // 12 s, a check at 15 s waits and one at 20 s goes on.
    const isInGrace =
      mutedSince !== null && this.#returnedAt < mutedSince && Date.now() - mutedSince < OS_MUTE_GRACE_MS
    if (document.hidden || !engine.isConnected() || isInGrace) return checkAgain()
    if (mutedSince !== null) replayRemoteAudio()

    const { track } = microphone.slot
    // With neither a track nor a distrusted one, `force` is true because null equals null; the
    // decision reads it only when there is a track.
    const mic = {
      ...captureFacts(track),
      intendedOn: true,
      force: track === this.#distrusted,
      busy: microphone.isBusy(),
    }
    const cam = { ...captureFacts(camera.slot.track), intendedOn: camera.isWanted(), busy: camera.isBusy() }
    const { recoverMic, recoverCamera } = decideForegroundRecovery({ mic, camera: cam })
    if (recoverMic) {
      logger.warn('[Agora] Foreground media check: mic capture dead after interruption - recovering', {
        reason,
        ...mic,
      })
    }
    if (recoverCamera) {
      logger.warn('[Agora] Foreground media check: camera capture dead after interruption - recovering', {
        reason,
        ...cam,
      })
    }
    void (recoverMic ? microphone.recover() : microphone.reconcile(reason))
    void (recoverCamera ? camera.recover() : camera.reconcile(reason))
    // A busy device is not recovered in this pass, so it is looked at again later.
    if (mic.busy || cam.busy) checkAgain()
  }
}
