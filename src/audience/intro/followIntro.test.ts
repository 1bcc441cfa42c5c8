import { afterEach, expect, it, vi } from 'vitest'
import { followIntro } from './followIntro'

vi.mock('@/lib/motion/reducedMotion', () => ({ prefersReducedMotion: () => false }))
afterEach(() => void vi.useRealTimers())

it.each([
  ['a room that is ready waits for the music', { readyAtMs: 100 }, 'music-ended', 4_200],
  ['a late room ends it when it is there', { readyAtMs: 6_000 }, 'streams-ready', 6_000],
  ['a room that never comes', {}, 'ready-timeout', 10_200],
  ['a clip that never plays', { plays: false }, 'load-timeout', 4_000],
  ['a clock that stands still', { moves: false, holdForMusic: true }, 'motion-timeout', 1_500],
])('%s', async (_, given, reason, atMs) => {
  const {
    readyAtMs = Infinity,
    plays = true,
    moves = true,
    holdForMusic = false,
  } = given as Record<string, never>
  vi.useFakeTimers({ now: 0 })
  const video = Object.defineProperties(new EventTarget(), {
    paused: { value: false },
    currentTime: { get: () => (moves ? Date.now() / 1_000 : 0) },
  }) as HTMLVideoElement
  const showing = new AbortController()
  const complete = (why: string) => showing.abort([why, Math.round(Date.now() / 100) * 100])
  followIntro({
    video,
    holdForMusic,
    complete,
    isReady: () => Date.now() >= readyAtMs,
    onStage: () => {},
    signal: showing.signal,
  })
  if (plays) video.dispatchEvent(new Event('playing'))
  await vi.advanceTimersByTimeAsync(20_000)
  expect(showing.signal.reason).toEqual([reason, atMs])
})
