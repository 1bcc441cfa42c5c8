import {
  BACKGROUND_FAILED_DARK_MESSAGE,
  BACKGROUND_FAILED_MESSAGE,
  BACKGROUND_LOAD_FAILED_MESSAGE,
  backgroundKey,
  type BackgroundChoice,
} from '@/components/backgrounds/backgroundChoice'
import { logger } from '@/lib/logging/logger'
import { getCaptureTrack } from '@/realtime/media/trackInternals'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import {
  backgroundProcessorOptions,
  loadBackgroundMedia,
  releaseBackgroundMedia,
  type BackgroundMedia,
} from './backgroundMedia'
import { EffectChain } from './EffectChain'
import { canUseWebCameraEffects, lastingFailureOf } from './effectSupport'

export interface CameraEffectsResult {
  /** A sentence to translate; empty when all went well. */
  warning: string
  /** The background failed, so the capture was switched off to hide the room. */
  dark?: true
  reason?: string
}

interface EffectsRequest {
  choice: BackgroundChoice | null
  /** The strength of touch-up; 0 is off. */
  beauty: number
  /** Tries the applied background again, when it carries a warning. */
  retry: boolean
}

const NOTHING_APPLIED = { key: backgroundKey(null), beauty: 0, warning: '' }

/** The effects of one camera. Requests run one after another, and one that is overtaken answers as the newest does. */
class CameraEffects {
  readonly #track: LocalVideoTrack
  readonly #life = new AbortController()
  readonly #chain: EffectChain
  #applied = NOTHING_APPLIED
  #source: BackgroundMedia | null = null
  /** The capture, while it is switched off to hide the room. */
  #hidden: MediaStreamTrack | null = null
  #queue: Promise<unknown> = Promise.resolve()
  #newest: { request: EffectsRequest; result: Promise<CameraEffectsResult> } | null = null

  constructor(track: LocalVideoTrack) {
    this.#track = track
    this.#chain = new EffectChain(track, this.#life.signal)
  }

  request(request: EffectsRequest): Promise<CameraEffectsResult> {
    const work = this.#queue.then(() => this.#run(request))
    this.#queue = work.catch(() => undefined)
    const result: Promise<CameraEffectsResult> = work.then((own) =>
      this.#newest && this.#newest.request !== request ? this.#newest.result : own,
    )
    this.#newest = { request, result }
    return result
  }

  show(): void {
    if (this.#hidden) this.#hidden.enabled = !this.#track.muted
    this.#hidden = null
  }

  close(): void {
    this.#life.abort(new Error('Camera closed'))
    this.#reset()
  }

  #hide() {
    this.#hidden = getCaptureTrack(this.#track)
    this.#hidden.enabled = false
  }

  #reset() {
    this.#chain.tearDown()
    this.#keepSource(null)
    this.#applied = NOTHING_APPLIED
  }

  #keepSource(source: BackgroundMedia | null) {
    if (source !== this.#source) releaseBackgroundMedia(this.#source)
    this.#source = source
  }

  #isOvertaken(request: EffectsRequest): boolean {
    this.#life.signal.throwIfAborted()
    return this.#newest?.request !== request
  }

  async #run(request: EffectsRequest): Promise<CameraEffectsResult> {
    try {
      if (!this.#isOvertaken(request)) await this.#apply(request)
      return { warning: this.#applied.warning }
    } catch (error) {
      this.#life.signal.throwIfAborted()
      logger.warn('[Camera] Effects failed:', error)
      return this.#fallBack(request, lastingFailureOf(error) || BACKGROUND_FAILED_MESSAGE)
    }
  }

  async #apply(request: EffectsRequest) {
    const { choice, beauty, retry } = request
    const key = backgroundKey(choice)
    const isNew = key !== this.#applied.key || (retry && this.#applied.warning !== '')
    const mustRebuild = beauty > 0 && this.#chain.lacksTouchUp
    const isApplied = !isNew && !mustRebuild && beauty === this.#applied.beauty
    if (isApplied && !this.#hidden) return

    const hasPicture = choice !== null && choice.mode !== 'color'
    let source = isNew ? null : this.#source
    try {
      if (isNew && hasPicture) source = await loadBackgroundMedia(choice).catch(() => null)
      if (this.#isOvertaken(request)) return
      if (mustRebuild) {
        // Between two chains the camera would show the room.
        if (choice) this.#hide()
        this.#chain.tearDown()
        this.#applied = NOTHING_APPLIED
      }
      if (choice) {
        const processor = await this.#chain.getBackgroundProcessor()
        if (isNew || mustRebuild) processor.setOptions(backgroundProcessorOptions(choice, source))
        this.#keepSource(source)
      }
    } finally {
      if (source !== this.#source) releaseBackgroundMedia(source)
    }
    await this.#chain.apply(choice !== null, beauty)
    if (!choice) this.#keepSource(null)
    this.#applied = { key, beauty, warning: hasPicture && !source ? BACKGROUND_LOAD_FAILED_MESSAGE : '' }
    if (choice || !this.#newest?.request.choice) this.show()
  }

  #fallBack({ choice, beauty }: EffectsRequest, reason: string): CameraEffectsResult {
    // The room must also stay hidden when the next request wants a background.
    if (choice || this.#newest?.request.choice) this.#hide()
    else this.show()
    this.#reset()
    if (choice) return { warning: BACKGROUND_FAILED_DARK_MESSAGE, dark: true, reason }
    return { warning: beauty > 0 ? reason : '' }
  }
}

const cameras = new WeakMap<LocalVideoTrack, CameraEffects>()

function effectsOf(track: LocalVideoTrack): CameraEffects {
  const effects = cameras.get(track) ?? new CameraEffects(track)
  cameras.set(track, effects)
  return effects
}

/**
 * Puts a background and touch-up on a camera, and returns when their pictures flow. A background
 * that fails leaves the camera dark. Rejects with "Camera closed" when the camera is, or gets,
 * closed.
 */
export async function applyCameraEffects(
  track: LocalVideoTrack | null | undefined,
  choice: BackgroundChoice | null,
  { retry = false, beauty = 0 } = {},
): Promise<CameraEffectsResult> {
  if (!track || !canUseWebCameraEffects()) return { warning: '' }
  return effectsOf(track).request({ choice, beauty, retry })
}

/** Switches a dark camera on again, for a preview that nobody else sees. */
export const restoreCameraVisibility = (track: LocalVideoTrack): void => cameras.get(track)?.show()

/** Ends the effects of a camera for good. */
export const closeCameraEffects = (track: LocalVideoTrack): void => effectsOf(track).close()
