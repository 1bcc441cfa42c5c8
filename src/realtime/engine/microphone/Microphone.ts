import { createStillWanted } from '@/lib/async/stillWanted'
import { text } from '@/lib/language/text'
import { createLive, createSignal } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { isMuteStalled, setTrackMutedSafely } from '@/realtime/local-media/publishing/setTrackMutedSafely'
import { getOriginMediaStreamTrack, isTrackLive } from '@/realtime/local-media/surfaces/trackTools'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { LocalAudioTrack } from '@/realtime/media/tracks'
import { isExternalAudioInterrupted } from '@/realtime/playback/stageAudio'
import type { Engine } from '../core/Engine'
import type { MicrophoneModule } from '../core/modules'
import type { CaptureIssues } from '../devices/CaptureIssues'
import { canSend, TrackSlot } from '../devices/TrackSlot'
import { watchCapture } from '../devices/watchCapture'
import type { MicrophoneActions } from '../session/RealtimeSession'
import { closeMicrophoneTrack } from './captureMicrophoneTrack'
import { createMicrophoneActions } from './createMicrophoneActions'
import { isPhoneBrowser, MicrophoneOpener } from './MicrophoneOpener'
import { SilenceEpisode } from './SilenceEpisode'

const MUTE_DEFERRED = text('Your microphone mute will apply once the connection is re-established.')
const MUTE_FAILED = text('Could not change your microphone mute state. Please try again.')

/** Whether the published track and its capture are both in that mute state. */
const isInState = (track: LocalAudioTrack, muted: boolean) =>
  track.muted === muted && getOriginMediaStreamTrack(track)?.enabled === !muted

/**
 * The session's microphone. It holds one wish, on or off, and follows it. A mute is silent from the moment it is
 * shown; "on" is shown when the media network has confirmed it.
 */
export class Microphone implements MicrophoneModule {
  readonly slot: TrackSlot<'audioTrack'>
  readonly opener: MicrophoneOpener
  readonly silence: SilenceEpisode
  readonly actions: MicrophoneActions
  /** Who holds the device now, besides us. */
  readonly heldBy = new Set<'phone-call' | 'audio-interruption'>()
  /** When the system muted the capture; null while it delivers. */
  readonly systemMutedSince = createLive<number | null>(null)
  /** The system has given a capture back that it had muted. */
  readonly returnedBySystem = createSignal()
  readonly #engine: Engine
  readonly #flips = createStillWanted()
  #wish: 'on' | 'off' | 'on-but-failed' = 'off'
  #isFlipping = false

  constructor(engine: Engine, issues: CaptureIssues) {
    this.#engine = engine
    this.slot = new TrackSlot(engine, 'audioTrack', {
      watch: (track, signal) => this.#watch(track, signal),
      close: closeMicrophoneTrack,
    })
    this.opener = new MicrophoneOpener(engine, this, issues)
    this.silence = new SilenceEpisode(engine.state)
    this.actions = createMicrophoneActions(engine, this, issues)
  }

  get isAllowed(): boolean {
    const engine = this.#engine
    return (
      engine.inputs.get().microphoneAllowed && !engine.isAudience() && !engine.state.get().nativeVoiceMode
    )
  }

  get isInterrupted(): boolean {
    return this.heldBy.size > 0 || isExternalAudioInterrupted()
  }

  isWanted(): boolean {
    return this.#wish === 'on'
  }

  /** Whether the user wants the microphone on, it did not open, and no permission is missing. */
  get isMissing(): boolean {
    return this.#wish === 'on-but-failed' && !this.#engine.state.get().micPermissionDenied
  }

  isBusy(): boolean {
    return this.opener.running !== null || this.slot.isPublishing || this.#isFlipping
  }

  setWish(isOn: boolean): void {
    this.#wish = isOn && this.isAllowed && !this.heldBy.has('phone-call') ? 'on' : 'off'
    this.show(!this.isWanted())
  }

  /** Shows the mute state, and whether the microphone is on its way. */
  show(muted = this.#engine.state.get().microphoneMutedByUser): void {
    if (this.#engine.state.get().nativeVoiceMode) return
    const isComing = muted || this.#engine.state.get().micRestoring || this.opener.running?.cause === 'join'
    this.#engine.state.patch({
      microphoneMutedByUser: muted,
      microphonePendingOn: this.isWanted() && isComing,
    })
  }

  async turnOn(): Promise<void> {
    const { life } = this.#engine
    if (!this.slot.track && (!life.isJoined || life.isTerminal)) return this.setWish(true)
    this.#wish = 'on'
    this.show()
    if (this.slot.track) return this.applyWish()
    this.silence.restart()
    const isOpening = this.opener.running !== null || this.opener.hasWaiting
    await (isOpening ? this.opener.runWaiting() : this.opener.request({ cause: 'unmute' }))
  }

  /** Mutes. The device stays open for a quick return, unless it is still opening or this is a phone's browser. */
  async turnOff({ keepCapture = true } = {}): Promise<void> {
    const cause = this.opener.running?.cause
    const isStarting = cause === 'join' || cause === 'unmute' || (!cause && !this.slot.track)
    this.#wish = 'off'
    if (!keepCapture || isStarting || isPhoneBrowser()) this.release()
    await this.applyWish()
  }

  /** No microphone could be opened: it shows as muted. A retry by the user, or a new device, brings the wish back. */
  giveUp(): void {
    if (this.isWanted()) this.#wish = 'on-but-failed'
    this.show(true)
  }

  release(): void {
    this.opener.cancel()
    this.#flips.end()
    this.#isFlipping = false
    this.slot.release()
    this.#engine.state.patch({ micRestoring: false })
    this.show()
  }

  /** Mutes or unmutes the track that is in place. */
  async applyWish(): Promise<void> {
    const { track } = this.slot
    const muted = !this.isWanted()
    if (!track) return this.show(muted || undefined)
    if (!muted && (this.isInterrupted || this.slot.isPublishing)) return this.show()
    if (!this.#isFlipping && isInState(track, muted)) return this.show(muted)
    if (!muted && (!isTrackLive(track) || this.systemMutedSince.get() !== null)) {
      logger.warn('[Agora][mute] unmute onto a dead capture - rebuilding mic')
      return this.recover()
    }
    const { client, life } = this.#engine
    const signal = this.#flips.begin()
    const isCurrent = () => !signal.aborted && this.slot.track === track && !life.isLeaving
    this.#isFlipping = true
    const flip = setTrackMutedSafely(track, muted, client, { isCurrent })
    this.show(muted || undefined)
    const holds = await flip
    if (!signal.aborted) this.#isFlipping = false
    if (isCurrent()) await this.#concludeFlip(track, muted, holds)
  }

  /** Opens the microphone anew, in the mute state that is wanted. */
  async recover({ userInitiated = false, isSilent = false } = {}): Promise<void> {
    if (!this.#engine.life.isLive || !this.isAllowed || this.opener.running?.cause === 'recovery') return
    if (userInitiated) {
      if (this.#wish === 'on-but-failed') this.#wish = 'on'
      this.silence.restart()
    } else if (this.#engine.state.get().micPermissionDenied && !this.slot.track) return
    const isForSilence = isSilent || (this.silence.isOpen && !this.slot.track)
    if (isForSilence && !this.silence.takeAttempt()) {
      if (this.silence.isExhausted && !this.slot.track) this.giveUp()
      return
    }
    logger.warn(
      isSilent
        ? '[Agora] Microphone capture is silent - attempting bounded recovery'
        : '[Agora] Microphone track ended unexpectedly - attempting recovery',
    )
    this.#engine.state.patch({ micTrackDied: true, micRestoring: true, micRecoveryProven: false })
    this.show()
    await this.opener.request({ cause: 'recovery' })
  }

  async reconcile(reason: string): Promise<void> {
    if (!canSend(this.#engine) || this.isBusy()) return
    const { track } = this.slot
    if (this.isInterrupted) return this.applyWish()
    if (this.opener.hasWaiting) return this.opener.runWaiting()
    if (!track && !this.isWanted()) return
    if (!track) return this.silence.isOpen ? this.recover() : this.opener.request({ cause: 'join' })
    if (!isTrackLive(track)) return this.recover()
    if (!this.slot.isPublished) {
      await this.slot
        .publish(`reconcile:${reason}`)
        .catch((error: unknown) =>
          logger.error('[Agora] local-publish reconcile failed:', errorMessageOf(error)),
        )
    }
    await this.applyWish()
  }

  async #concludeFlip(track: LocalAudioTrack, muted: boolean, holds: boolean) {
    const { state } = this.#engine
    if (holds) {
      if ([MUTE_DEFERRED, MUTE_FAILED].some((error) => error === state.get().error))
        state.patch({ error: null })
      this.show(muted)
    } else if (!isMuteStalled(track) && !this.#engine.isConnected()) {
      state.patch({ error: MUTE_DEFERRED })
    } else if (muted) {
      logger.warn(
        '[Agora][mute] setMuted failed or stalled while connected; releasing mic track to fail closed',
      )
      this.release()
    } else if (isMuteStalled(track)) {
      logger.warn('[Agora][mute] unmute stalled on wedged track; clearing slot and recovering fresh mic')
      this.slot.release()
      await this.recover({ userInitiated: true })
    } else {
      // The network may still treat the track as unmuted, so it is closed. The next unmute opens a
      // new one.
      state.patch({ error: MUTE_FAILED })
      await this.turnOff({ keepCapture: false })
    }
  }

  #watch(track: LocalAudioTrack, signal: AbortSignal) {
    signal.addEventListener('abort', () => this.systemMutedSince.set(null))
    watchCapture(track, signal, {
      // While the track is being published, the code that opened it handles its end.
      onEnded: () => void (this.slot.isPublishing || this.recover()),
      onSystemMute: (isMuted) => {
        const wasMuted = this.systemMutedSince.get() !== null
        this.systemMutedSince.set(isMuted ? Date.now() : null)
        if (wasMuted && !isMuted) this.returnedBySystem.emit()
      },
    })
  }
}
