/*
 * Checks which processing steps end up on for given settings and surroundings, and how often the
 * silence detector reports. Both tables write their cases as short strings.
 */
import { expect, it, vi } from 'vitest'
import { resolveAudioProcessingConfig } from './audioProcessing'
import { createSilenceDetector } from './createSilenceDetector'

const READY = { processorReady: true }

it.each([
  [{}, READY, 'denoiser AEC AGC'],
  [{}, {}, 'AEC AGC ANS'],
  [{}, { ...READY, processorUnsupported: true }, 'AEC AGC ANS'],
  [{}, { ...READY, mobileConstrained: true }, 'AEC AGC ANS'],
  [{}, { ...READY, desktopFirefox: true }, 'AEC AGC ANS'],
  [{ noiseSuppression: false }, READY, 'AEC AGC'],
  [{ originalSound: true }, READY, 'AEC'],
  [{ audioProfile: 'music', echoCancellation: false }, READY, ''],
])('processes %o in %o with "%s"', (settings, environment, expected) => {
  const { preferAIDenoiser: denoiser, audioConfig } = resolveAudioProcessingConfig(settings, environment)
  // Key order decides the string: the denoiser comes first, then the steps in the order
  // audioConfig holds them.
  const active = Object.entries({ denoiser, ...audioConfig }).filter(([, isOn]) => isOn)
  expect(active.map(([name]) => name).join(' ')).toBe(expected)
})

it.each([
  ['a whole window of zeros, once', '0000000000', 1],
  ['no quiet room', '00.00.00.0', 0],
  ['no run with a gap in it', '00  000', 0],
  ['a second run after sound', '0000!0000', 2],
])('the silence detector reports %s', (_name, frames, reports) => {
  const onSilence = vi.fn()
  const detector = createSilenceDetector({ windowMs: 3, maxGapMs: 2, onSilence })
  const values: Record<string, number> = { '0': 0, '.': 1e-6, '!': 0.5 }
  // A character's index is its time in ms, and a space feeds nothing while time goes on. In '00
  // 000' the zeros at 1 and 4 lie 3 ms apart, over maxGapMs, and 4 to 6 spans only 2 ms.
  for (const [now, frame] of frames.split('').entries()) {
    if (frame !== ' ') detector.feed({ samples: Float32Array.of(values[frame] ?? 0), now })
  }
  expect(onSilence).toHaveBeenCalledTimes(reports)
})
