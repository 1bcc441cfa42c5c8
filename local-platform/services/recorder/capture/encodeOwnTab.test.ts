/*
 * Runs the tab encoder on fake timers and fake browser interfaces to check the timing of its
 * sound. The tab delivers pieces whose samples hold the time at which they were heard, and the
 * encoder writes that down beside the timestamp it was given, so that the two can be compared.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { encodeOwnTab, PICTURE } from './encodeOwnTab'

const SAMPLE_RATE = 48_000
const PIECE_MS = 10

interface Piece {
  timestamp: number
  /** When it was heard. */
  data: Float32Array
}

let written: { atMs: number; heardAtMs: number }[]

/** Writes down sounds instead of encoding them. */
class Encoder {
  static isConfigSupported = async () => ({ supported: true })
  configure() {}
  encode({ timestamp, data }: Piece) {
    written.push({ atMs: timestamp / 1000, heardAtMs: data[0] ?? 0 })
  }
}

class Sound {
  constructor(fields: Piece) {
    Object.assign(this, fields)
  }
  close() {}
}

/** A captured tab. The returned function delivers a sound. */
function captureTab() {
  let sounds: ReadableStreamDefaultController
  const soundTrack = {
    readable: new ReadableStream({ start: (controller) => void (sounds = controller) }),
    getSettings: () => ({ sampleRate: SAMPLE_RATE }),
  }
  const tab = {
    // No frame ever comes from this stream, so the test needs no `VideoFrame`.
    getVideoTracks: () => [{ readable: new ReadableStream() }],
    getAudioTracks: () => [soundTrack],
  }
  vi.stubGlobal('navigator', { mediaDevices: { getDisplayMedia: async () => tab } })
  // It is called with `new`, which an arrow function doesn't allow.
  vi.stubGlobal('MediaStreamTrackProcessor', function ({ track }: { track: { readable: ReadableStream } }) {
    return { readable: track.readable }
  })
  return (heardAtMs: number) =>
    sounds.enqueue({
      // Its clock began long before the capture.
      timestamp: (7_000 + heardAtMs) * 1000,
      numberOfFrames: (SAMPLE_RATE * PIECE_MS) / 1000,
      numberOfChannels: 2,
      copyTo: (target: Float32Array) => target.fill(heardAtMs),
      close() {},
    })
}

beforeEach(() => {
  written = []
  vi.useFakeTimers()
  vi.stubGlobal('VideoEncoder', Encoder)
  vi.stubGlobal('AudioEncoder', Encoder)
  vi.stubGlobal('AudioData', Sound)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('keeps voices in sync with the picture, even if the page takes up the first ones late', async () => {
  const hear = captureTab()
  await encodeOwnTab(PICTURE)
  await vi.advanceTimersByTimeAsync(900)
  // These 90 pieces arrive together at 900 ms. The first gives a clock shift of 900 - 7,000 =
  // -6,100 ms, the last -6,990, so the estimate has to improve on the way.
  for (let heardAtMs = 0; heardAtMs < 900; heardAtMs += PIECE_MS) hear(heardAtMs)
  for (let heardAtMs = 900; heardAtMs < 3_000; heardAtMs += PIECE_MS) {
    hear(heardAtMs)
    await vi.advanceTimersByTimeAsync(PIECE_MS)
  }
  const { atMs = 0, heardAtMs = 0 } = written.at(-1) ?? {}
  expect(heardAtMs).toBe(2_990)
  // The late start leaves a lasting offset of about 50 ms, because a surplus below 60 ms is not
  // cut: the piece heard at 2,990 is written at about 3,040.
  expect(Math.abs(atMs - heardAtMs)).toBeLessThan(100)
})
