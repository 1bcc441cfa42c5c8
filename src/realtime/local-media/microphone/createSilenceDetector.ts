/** Far below the noise of any real microphone. */
const SIGNAL_FLOOR = 1e-4

export const hasSignal = (samples: Float32Array): boolean =>
  samples.some((sample) => Math.abs(sample) > SIGNAL_FLOOR)

interface SilenceOptions {
  windowMs: number
  /** Frames further apart than this prove nothing about the time between them. */
  maxGapMs: number
  onSilence: () => void
}

/** Reports a capture that gives nothing but exact zeros for a whole window; once, until it has had signal again. */
export function createSilenceDetector({ windowMs, maxGapMs, onSilence }: SilenceOptions) {
  let run: { since: number; lastAt: number } | null = null
  let hasFired = false
  return {
    feed({ samples, now }: { samples: Float32Array; now: number }): 'silence' | undefined {
      if (samples.some((sample) => sample !== 0)) {
        run = null
        if (hasSignal(samples)) hasFired = false
        return undefined
      }
      if (hasFired) return undefined
      const since = run && now >= run.lastAt && now - run.lastAt <= maxGapMs ? run.since : now
      run = { since, lastAt: now }
      if (now - since < windowMs) return undefined
      run = null
      hasFired = true
      onSilence()
      return 'silence'
    },
    reset() {
      run = null
      hasFired = false
    },
    zeroSince: () => run?.since ?? null,
  }
}

export type SilenceDetector = ReturnType<typeof createSilenceDetector>
