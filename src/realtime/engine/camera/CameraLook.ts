import { BACKGROUND_FAILED_MESSAGE, backgroundKey } from '@/components/backgrounds/backgroundChoice'
import { createStillWanted } from '@/lib/async/stillWanted'
import { wait } from '@/lib/async/wait'
import { untilAborted } from '@/lib/async/withDeadline'
import { applyCameraEffects, type CameraEffectsResult } from '@/realtime/local-media/effects/cameraEffects'
import { canUseWebCameraEffects } from '@/realtime/local-media/effects/effectSupport'
import { cameraTouchUp, touchUpStrength } from '@/realtime/local-media/effects/touchUp'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import type { Engine } from '../core/Engine'

/** Gives a machine that is busy joining time to calm down. */
const RETRY_AFTER_MS = 5_000

const SETTLED = { pending: false, error: '' }
const PENDING = { pending: true, error: '' }

/** Keeps the chosen background and touch-up on the session's camera. */
export class CameraLook {
  readonly #engine: Engine
  readonly #applied = new WeakMap<LocalVideoTrack, string>()
  readonly #statuses = createStillWanted()

  constructor(engine: Engine) {
    this.#engine = engine
  }

  /** Settles when the camera wears the look that is wanted now, or is dark; only then may it be sent. */
  async putOn(track: LocalVideoTrack, signal: AbortSignal): Promise<void> {
    if (!canUseWebCameraEffects()) return
    while (this.#applied.get(track) !== this.#wanted.key) {
      await untilAborted(this.#wanted.ready ? this.#apply(track) : this.#nextInputs(signal), signal)
    }
  }

  /** Follows every change of the look, until the signal aborts. */
  follow(track: LocalVideoTrack, signal: AbortSignal): void {
    if (!canUseWebCameraEffects()) return
    const onChange = () => {
      const { ready, key } = this.#wanted
      // It fails only when the camera was closed meanwhile.
      if (ready && key !== this.#applied.get(track)) this.#apply(track).catch(() => undefined)
    }
    for (const source of [this.#engine.inputs, cameraTouchUp])
      signal.addEventListener('abort', source.subscribe(onChange))
    onChange()
  }

  /** There is no camera any more. */
  clearStatus(): void {
    this.#statuses.end()
    this.#engine.state.patch({ backgroundStatus: SETTLED })
  }

  get #wanted() {
    const { choice = null, ready = true, revision = 0 } = this.#engine.inputs.get().background ?? {}
    const beauty = touchUpStrength(cameraTouchUp.get())
    return { choice, ready, beauty, key: JSON.stringify([backgroundKey(choice), beauty, revision, ready]) }
  }

  #nextInputs(signal: AbortSignal): Promise<void> {
    this.#engine.state.patch({ backgroundStatus: PENDING })
    return new Promise((resolve) => {
      const stop = this.#engine.inputs.subscribe(() => {
        stop()
        resolve()
      })
      signal.addEventListener('abort', stop)
    })
  }

  async #apply(track: LocalVideoTrack, { isRetry = false } = {}) {
    const { choice, beauty, key } = this.#wanted
    const { state } = this.#engine
    const status = this.#statuses.begin()
    this.#applied.set(track, key)
    // A retry keeps showing the notice that others see no picture.
    if (!isRetry && (choice || beauty > 0)) state.patch({ backgroundStatus: PENDING })
    let result: CameraEffectsResult = { warning: '' }
    try {
      result = await applyCameraEffects(track, choice, { beauty, retry: true })
    } finally {
      const { warning: error } = result
      if (!status.aborted) state.patch({ backgroundStatus: error ? { pending: false, error } : SETTLED })
    }
    if (result.reason === BACKGROUND_FAILED_MESSAGE && !isRetry) void this.#tryOnceMore(track, status)
  }

  async #tryOnceMore(track: LocalVideoTrack, status: AbortSignal) {
    // It fails only when the camera was closed meanwhile.
    if (await wait(RETRY_AFTER_MS, status)) this.#apply(track, { isRetry: true }).catch(() => undefined)
  }
}
