import type { NativeVideoStats } from '../bridge/nativeEvents'

const PICTURE_STATS_WINDOW_MS = 1_500

/** What one sample says; null when it does not tell. Only the decoder's own count can prove frames. */
export function areFramesFlowing({ decoderFps = -1, fps, kbps = 0 }: NativeVideoStats, isPlaying: boolean) {
  if (decoderFps >= 0) return decoderFps > 0
  if (isPlaying && fps === 0) return false
  return kbps > 0 ? null : false
}

/** Believes a verdict once it has held for a whole window. */
export class FrameVerdicts {
  #last: { verdict: boolean; since: number } | null = null

  reset() {
    this.#last = null
  }

  settle(verdict: boolean | null): boolean | null {
    if (verdict === this.#last?.verdict)
      return Date.now() - this.#last.since >= PICTURE_STATS_WINDOW_MS ? verdict : null
    this.#last = verdict === null ? null : { verdict, since: Date.now() }
    return null
  }
}
