/*
 * Runs `followIntro` on a fake clock against a bare event target that stands in for the video, and
 * compares why and when each showing ends.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { followIntro } from './followIntro'

// Fixes the blackout at 5,400 ms; with reduced motion it would come at 1,500 ms.
vi.mock('@/lib/motion/reducedMotion', () => ({ prefersReducedMotion: () => false }))
afterEach(() => void vi.useRealTimers())

/** Plays a clip to its end. Returns why and when it ended, and what was shown until then. */
async function play({ readyAtMs = Infinity, plays = true, moves = true, holdForMusic = false }) {
  vi.useFakeTimers({ now: 0 })
  const video = Object.defineProperties(new EventTarget(), {
    paused: { value: false },
    currentTime: { get: () => (moves ? Date.now() / 1_000 : 0) },
  }) as HTMLVideoElement
  const showing = new AbortController()
  const shown: [string, number][] = []
  // Rounds to 100 ms because the code polls every 16 ms: a room ready at 6,000 is noticed at 3,000
  // + 188 × 16 = 6,008.
  const timed = (what: string): [string, number] => [what, Math.round(Date.now() / 100) * 100]
  followIntro({
    video,
    holdForMusic,
    // Only the first abort sets the signal's reason, so later calls cannot replace the result.
    complete: (why) => showing.abort(timed(why)),
    isReady: () => Date.now() >= readyAtMs,
    onStage: (stage) => shown.push(timed(stage)),
    onBlackout: () => shown.push(timed('black')),
    signal: showing.signal,
  })
  if (plays) video.dispatchEvent(new Event('playing'))
  // Outlasts the longest case, 3,000 ms of music plus 8,000 ms of waiting for the room.
  await vi.advanceTimersByTimeAsync(20_000)
  return { end: showing.signal.reason as unknown, shown }
}

it.each([
  ['a room that is ready waits for the music', { readyAtMs: 100 }, 'music-ended', 3_000],
  ['a late room ends it when it is there', { readyAtMs: 6_000 }, 'streams-ready', 6_000],
  ['a room that never comes', {}, 'ready-timeout', 11_000],
  ['a clip that never plays', { plays: false }, 'load-timeout', 4_000],
  ['a clock that stands still', { moves: false, holdForMusic: true }, 'motion-timeout', 1_500],
])('%s', async (_, given, reason, atMs) => {
  expect((await play(given)).end).toEqual([reason, atMs])
})

it('says over the picture that the room is awaited, before the picture turns black', async () => {
  // The room comes after the blackout point, so both entries are recorded before the showing ends.
  const { shown } = await play({ readyAtMs: 7_000 })
  expect(shown.slice(-2)).toEqual([
    ['connecting', 3_000],
    ['black', 5_400],
  ])
})
