import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { logger } from '@/lib/logging/logger'
import {
  isFirefoxDesktop,
  isMobileOrTabletBrowser,
  isMobileRuntime,
  isNativeApp,
} from '@/lib/platform/device'
import { toast } from '@/lib/toasts/toast'
import { readTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import { releasePrejoinMicrophone } from '@/realtime/local-media/devices/prejoinHandOff'
import { releasePreviews } from '@/realtime/local-media/devices/previews'
import { captureError } from '@/realtime/local-media/publishing/boundedCapture'
import { describeDeviceError } from '@/realtime/local-media/publishing/deviceErrors'
import { setTrackMutedSafely } from '@/realtime/local-media/publishing/setTrackMutedSafely'
import { getTrackDeviceId } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import {
  errorMessageOf,
  hasErrorName,
  isConnectionStateError,
  isDeviceNotFoundError,
  isPermissionDeniedError,
} from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import type { Engine } from '../core/Engine'
import type { CaptureIssues } from '../devices/CaptureIssues'
import { canSend, isCleanupPending } from '../devices/TrackSlot'
import { captureMicrophoneTrack, captureMicrophoneWithRecoveryTimeout } from './captureMicrophoneTrack'
import type { Microphone } from './Microphone'
import { noteMicrophoneSwitchFailure, rememberMicrophoneDevice } from './microphoneMemory'

/**
 * A microphone that answers late is opened again, but not after this time: the user no longer
 * expects to be heard.
 */
const LATE_LIMIT_MS = 30_000

const MUTE_UNSAFE = 'MIC_RECOVERY_MUTE_UNSAFE'

/** Why a microphone is opened, with the label of its publish and the session's error when it fails. */
const CAUSES = {
  join: { label: 'join', error: null },
  unmute: {
    label: 'mic-enable',
    error: text('Microphone access denied or unavailable. Check browser permissions.'),
  },
  switch: {
    label: 'mic-switch',
    error: text('Could not switch microphone. The device may be unavailable or in use.'),
  },
  refresh: {
    label: 'audio-processing-refresh',
    error: text('Could not refresh microphone audio. Please try switching microphones or rejoining.'),
  },
  recovery: { label: 'mic-died-reacquire', error: null },
}

interface Opening {
  cause: keyof typeof CAUSES
  /** The preferred microphone when absent. */
  deviceId?: string | null
}

/** Browsers of phones show a microphone as in use while it is muted, and open none while the page is hidden. */
export const isPhoneBrowser = (): boolean => isMobileOrTabletBrowser() && !isNativeApp()

/** Opens microphones one at a time. Of the requests that have to wait, one is kept, and a chosen device wins. */
export class MicrophoneOpener {
  readonly #engine: Engine
  readonly #microphone: Microphone
  readonly #issues: CaptureIssues
  readonly #work = createStillWanted()
  #running: { opening: Opening; signal: AbortSignal; done: Promise<unknown> } | null = null
  #waiting: Opening | null = null

  constructor(engine: Engine, microphone: Microphone, issues: CaptureIssues) {
    this.#engine = engine
    this.#microphone = microphone
    this.#issues = issues
  }

  get running(): Opening | null {
    return this.#running && !this.#running.signal.aborted ? this.#running.opening : null
  }

  get hasWaiting(): boolean {
    return this.#waiting !== null
  }

  /** Settles when the microphone was opened, has failed, or has to wait for the connection or an interruption. */
  async request(opening: Opening): Promise<void> {
    if (opening.cause === 'switch' || this.#waiting?.cause !== 'switch') this.#waiting = opening
    await this.runWaiting()
  }

  async runWaiting(): Promise<void> {
    while (this.#running) await this.#running.done
    const opening = this.#waiting
    const { media } = this.#engine
    const isHeldBack = this.#microphone.isInterrupted || (isPhoneBrowser() && document.hidden)
    if (!opening || !media || isHeldBack || !canSend(this.#engine)) return
    this.#waiting = null
    const signal = this.#work.begin()
    // Starts a microtask later, so that `#running` is set before the first step.
    const done = Promise.resolve()
      .then(() => this.#open(media, opening, signal))
      .catch((error: unknown) => !signal.aborted && this.#fail(opening, error))
      .finally(() => (this.#running = null))
    this.#running = { opening, signal, done }
    this.#microphone.show()
    await done
    await this.#microphone.applyWish()
  }

  /** Drops what runs and what waits. */
  cancel(): void {
    this.#waiting = null
    this.#work.end()
  }

  /** Stops what runs, to do it again later. */
  postpone(): void {
    this.#waiting ??= this.running
    this.#work.end()
  }

  async #open(media: MediaEngine, opening: Opening, signal: AbortSignal) {
    signal.throwIfAborted()
    const resumePreviews = await releasePreviews('microphone')
    try {
      await this.#openAlone(media, opening, signal)
    } finally {
      resumePreviews()
    }
  }

  /** Closes a microphone before reopening it: an open device keeps its old processing. */
  async #openAlone(media: MediaEngine, opening: Opening, signal: AbortSignal) {
    signal.throwIfAborted()
    const { cause } = opening
    const { slot } = this.#microphone
    const { microphone: preferredId, microphoneFollowed } = readTabDevices()
    const deviceId = opening.deviceId || preferredId || null
    const isOther = cause === 'switch' && getTrackDeviceId(slot.track) !== deviceId
    // Phones and Firefox open one microphone at a time.
    if (!isOther || isMobileRuntime() || isFirefoxDesktop()) await slot.clear()
    const capture = cause === 'recovery' ? captureMicrophoneWithRecoveryTimeout : captureMicrophoneTrack
    const askedAt = Date.now()
    const onLate = () => {
      const isExpected = Date.now() - askedAt < LATE_LIMIT_MS && this.#microphone.isMissing && !this.running
      if (isExpected && cause !== 'recovery') void this.#microphone.recover({ userInitiated: true })
    }
    const { track, usedFallback } = await capture(media, deviceId, signal, onLate).finally(
      releasePrejoinMicrophone,
    )
    await slot.replace(track, CAUSES[cause].label, signal, () => this.#muteUnlessWanted(track))

    const liveId = getTrackDeviceId(track) ?? (usedFallback ? null : deviceId)
    // The new microphone also serves a waiting request for any microphone, or for this one.
    const next = this.#waiting
    const wantsAny = !next?.deviceId
    const wantsThisOne = next?.cause === 'switch' && next.deviceId === liveId
    if (wantsAny || wantsThisOne) this.#waiting = null
    const deliberate = cause === 'switch' && !usedFallback
    if (!this.#waiting) rememberMicrophoneDevice(liveId, { deliberate })
    // Nobody misses a headset that was only followed, nor one that was given up for this microphone.
    const isMissed = usedFallback && deviceId !== microphoneFollowed && !wantsThisOne
    if (usedFallback || cause !== 'refresh')
      this.#issues.set('microphone', isMissed ? 'fallback' : null, deviceId)
    this.#engine.state.patch({
      micTrackDied: false,
      micRestoring: false,
      micPermissionDenied: false,
      micPermissionDeniedDeviceId: null,
      micRecoveryProven: !this.#microphone.silence.isOpen,
      ...(CAUSES[cause].error && { error: null }),
    })
  }

  async #muteUnlessWanted(track: LocalAudioTrack) {
    if (this.#microphone.isWanted() || (await setTrackMutedSafely(track, true, null, { wait: false }))) return
    throw captureError(MUTE_UNSAFE, 'Microphone could not be muted safely before recovery publish.', 'Error')
  }

  #fail(opening: Opening, error: unknown) {
    const { cause } = opening
    const microphone = this.#microphone
    const isRefused = isPermissionDeniedError(error)
    logger.warn(`[Agora] Microphone unavailable (${CAUSES[cause].label}):`, errorMessageOf(error))
    const isTooEarly = isCleanupPending(error) || isConnectionStateError(error) || !this.#engine.isConnected()
    if (isTooEarly && !isRefused) {
      this.#waiting ??= opening
      this.#engine.state.patch({ micRestoring: microphone.isWanted() && !microphone.slot.track })
      return
    }
    this.#report(opening, error)
    if (microphone.slot.track) return
    // The old microphone was closed for a new one, which did not open.
    if ((cause === 'switch' || cause === 'refresh') && !isRefused) return void microphone.recover()
    this.#engine.state.patch({ micRestoring: false })
    const isSilent = cause === 'recovery' && microphone.silence.isOpen
    if (isSilent) microphone.silence.fail()
    const triesAgain = isSilent && !isRefused && !microphone.silence.isExhausted
    if (!triesAgain) microphone.giveUp()
  }

  #report(opening: Opening, error: unknown) {
    const { cause } = opening
    const { state } = this.#engine
    const { track } = this.#microphone.slot
    const switchedTo = cause === 'switch' ? (opening.deviceId ?? null) : null
    if (switchedTo)
      noteMicrophoneSwitchFailure({ deviceId: switchedTo, liveDeviceId: getTrackDeviceId(track) })
    if (CAUSES[cause].error) state.patch({ error: CAUSES[cause].error })
    if (isPermissionDeniedError(error)) {
      state.patch({ micPermissionDenied: true, micPermissionDeniedDeviceId: switchedTo })
    } else if (isDeviceNotFoundError(error) || hasErrorName(error, [MUTE_UNSAFE])) {
      const missingId = opening.deviceId || readTabDevices().microphone || null
      this.#issues.set('microphone', track ? 'fallback' : 'unavailable', missingId)
    } else if (cause !== 'recovery' && cause !== 'refresh') {
      const { actions } = this.#microphone
      const onRetry = () =>
        void (switchedTo ? actions.changeMicrophone(switchedTo) : actions.toggleMute({ muted: false }))
      toast(
        describeDeviceError(error, {
          device: 'microphone',
          action: switchedTo ? 'switch' : 'enable',
          onRetry,
        }),
      )
    }
  }
}
