import { wait } from '@/lib/async/wait'
import { createLiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { prefersReducedMotion } from '@/lib/motion/reducedMotion'
import { logMediaTrace } from '@/realtime/local-media/surfaces/mediaTrace'
import { TRANSPARENT_PIXEL_GIF } from '@/realtime/local-media/surfaces/trackTools'
import { followIntro, type IntroCompletionReason, type IntroStage } from './followIntro'
import { IntroSound } from './IntroSound'
import {
  INTRO_AUDIO_FADE_MS,
  INTRO_FADE_MS,
  INTRO_GAIN_RAMP_MS,
  INTRO_HIDE_FALLBACK_MS,
} from './introTimings'
import { INTRO_CLIP_URL, prefetchIntroMedia } from './prefetchIntroMedia'

/** What the page tells its intro. Each option is read only when needed, and may change before. */
export interface IntroOptions {
  src?: string
  allowAudio?: boolean
  /** Whether the room is ready. */
  ready?: boolean
  /** Holds the intro until its music is over. */
  holdForMusic?: boolean
  /** Closes the audio context for good instead of suspending it. */
  retireAudio?: boolean
  onComplete?: (reason: IntroCompletionReason) => void
  onAudioReleased?: () => void
  onAudioReleaseFailed?: () => void
}

interface IntroState {
  stage: IntroStage
  isBlack: boolean
  /** "refused": the browser wants a press first. */
  sound: 'on' | 'muted' | 'refused'
}

/** Plays the intro in one video element, showing after showing. */
export class IntroPlayer {
  readonly state = createLiveRecord<IntroState>({ stage: 'loading', isBlack: false, sound: 'muted' })
  readonly #video = document.createElement('video')
  readonly #sound = new IntroSound(this.#video)
  #options: IntroOptions = {}
  /** Aborted when the intro is complete or hidden. */
  #showing = new AbortController()
  /** Aborted by the next showing. `isReleasing`: the sound fades out or is being released. */
  #round = { end: new AbortController(), isReleasing: false }

  constructor() {
    const video = this.#video
    Object.assign(video, {
      playsInline: true,
      preload: 'auto',
      poster: TRANSPARENT_PIXEL_GIF,
      className: 'size-full object-cover',
    })
    video.addEventListener('play', () => {
      if (!this.#showing.signal.aborted) return
      logger.warn(
        '[JoinIntroOverlay] Blocked out-of-window intro playback (media session / external trigger)',
      )
      video.pause()
    })
  }

  setOptions(options: IntroOptions): void {
    this.#options = options
  }

  /** Puts the video into a box. Call the answer to end the intro. */
  readonly mount = (box: HTMLElement | null) => {
    box?.append(this.#video)
    return () => this.#dispose()
  }

  show(): void {
    this.#round.end.abort()
    this.#round = { end: new AbortController(), isReleasing: false }
    const { signal } = (this.#showing = new AbortController())
    const { src = INTRO_CLIP_URL, allowAudio = true, holdForMusic = false } = this.#options
    const { url, ms: prefetchMs } = prefetchIntroMedia(src)
    this.#video.src = url ?? src
    logMediaTrace('intro-source', { prefetched: url !== null, prefetchMs })
    this.state.patch({ stage: 'loading', isBlack: false })
    followIntro({
      video: this.#video,
      holdForMusic,
      signal,
      isReady: () => this.#options.ready !== false,
      onStage: (stage) => this.state.patch({ stage }),
      onBlackout: () => this.state.patch({ isBlack: true }),
      complete: (reason) => signal.aborted || this.complete(reason),
    })
    void this.play(allowAudio)
  }

  /** Continues from the clip's position, with sound if that is wanted and allowed. */
  async play(isAudible: boolean): Promise<void> {
    const { signal } = this.#showing
    const video = this.#video
    const start = () =>
      video.play().then(
        () => null,
        (error: unknown) => error ?? 'refused',
      )
    video.muted = !isAudible
    let [refusal, isHeard] = await Promise.all([start(), isAudible && this.#sound.fadeIn()])
    if (signal.aborted) return
    video.muted = !isHeard || refusal !== null
    if (isAudible && refusal !== null) {
      logger.warn('[JoinIntroOverlay] Audible intro playback failed, retrying muted:', refusal)
      refusal = await start()
    }
    if (signal.aborted) return
    const silence = isAudible ? 'refused' : 'muted'
    this.state.patch({ sound: video.muted ? silence : 'on' })
    if (refusal === null) return
    logger.warn('[JoinIntroOverlay] Muted intro playback failed:', refusal)
    this.complete('playback-failed')
  }

  complete(reason: IntroCompletionReason): void {
    if (this.#showing.signal.aborted) return
    this.#showing.abort()
    logMediaTrace('intro-complete', { reason, video: this.#video })
    this.#options.onComplete?.(reason)
    if (this.#options.holdForMusic && reason === 'skip') void this.#release(INTRO_FADE_MS)
    else if (this.state.get().isBlack) void this.#release(INTRO_GAIN_RAMP_MS)
  }

  /** The sound fades out only after the picture. */
  async hide(): Promise<void> {
    this.#showing.abort()
    if (await wait(prefersReducedMotion() ? 0 : INTRO_HIDE_FALLBACK_MS, this.#round.end.signal))
      await this.#release(INTRO_AUDIO_FADE_MS)
  }

  #dispose(): void {
    this.#showing.abort()
    this.#round.end.abort()
    this.#sound.release(true).catch(() => {})
  }

  async #release(fadeMs: number): Promise<void> {
    const round = this.#round
    const { signal } = round.end
    if (round.isReleasing) return
    round.isReleasing = true
    await this.#sound.fadeOut(fadeMs, signal)
    if (signal.aborted) return
    try {
      await this.#sound.release(this.#options.retireAudio ?? false)
      if (!signal.aborted) this.#options.onAudioReleased?.()
    } catch (error) {
      logMediaTrace('intro-audio-release-failed', { message: String(error) })
      if (!signal.aborted) this.#options.onAudioReleaseFailed?.()
    }
  }
}
