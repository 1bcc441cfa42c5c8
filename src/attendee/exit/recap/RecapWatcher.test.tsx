/*
 * Checks when RecapWatcher stops waiting and what state it leaves behind. Each case scripts the
 * API's answers, starts a watcher on them and moves a fake clock forward before comparing the
 * state.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { RecapWatcher } from './RecapWatcher'

const LIVE = { recap: { status: 'live', liveSinceMs: 1_000, liveElapsedMs: 59_000 } }
const PENDING = { recap: { status: 'pending', retryAfterMs: 100, endedByYou: true } }

/** The last answer is given again and again. */
function watch(...answers: (() => object)[]) {
  const sent = fakeApi({ '*': () => (answers.length > 1 ? answers.shift() : answers[0])?.() ?? null })
  const watcher = new RecapWatcher({ roomKey: 'demo', sessionId: 'demo-1', runStartMs: null })
  watcher.start()
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return watcher.state.get()
  }
  return { sent, after }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The times follow the watcher's own: a 404 ends it at the first poll, a 503 is asked again after
// 2_500 ms, and a pending recap lasts until the 45_000 ms limit.
it.each([
  ['an unknown session', [() => refusal(404)], 1, { status: 'unavailable' }],
  [
    'a server in trouble',
    [() => refusal(503), () => ({ recap: { status: 'ready' } })],
    2_600,
    { status: 'ready' },
  ],
  ['a recap that is never made', [() => PENDING], 45_000, { status: 'unavailable', endedByYou: true }],
])('ends the wait for %s', async (_, answers, ms, state) => {
  expect(await watch(...answers).after(ms)).toMatchObject(state)
})

it('keeps the last length of a run whose numbers never come, and stops asking after half an hour', async () => {
  const { sent, after } = watch(
    () => LIVE,
    () => PENDING,
  )
  expect(await after(10_000)).toMatchObject({ status: 'live' })
  // This event polls at 10 s, and the pending answer freezes the length there: 59_000 + 10_000 =
  // 69_000, however much time passes afterwards.
  window.dispatchEvent(new Event('online'))
  expect(await after(60_000)).toMatchObject({ status: 'stale', elapsedMs: 69_000, recoverable: true })

  const askedWhileFinalizing = sent.length
  expect(await after(30 * 60_000)).toMatchObject({ status: 'stale', elapsedMs: 69_000, recoverable: false })
  // Recovery polls are at least 180 s apart and end 1_800 s after the live answer: nine at most,
  // plus one at the limit itself.
  expect(sent.length - askedWhileFinalizing).toBeLessThanOrEqual(10)
  expect(sent.at(-1)?.path).toContain('runStartMs=1000')
  expect(vi.getTimerCount()).toBe(0)
})
