/*
 * Pins down a clock that estimates server time from the server's answers: the estimate itself,
 * which answers it ignores or replaces, when it goes stale and how often it asks. The module keeps
 * state between calls, so each test loads a new copy.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

const START = 1_700_000_000_000
let clock: typeof import('./serverClock')

beforeEach(async () => {
  vi.useFakeTimers({ now: START })
  vi.resetModules()
  clock = await import('./serverClock')
})
afterEach(() => void vi.useRealTimers())

test('takes half of the way for the answer, without the time that the server held it', () => {
  expect([clock.getServerNow(), clock.isServerClockFresh()]).toEqual([START, false])
  // Asked 1000 ms ago, held for 600 ms, so 200 ms on the way back; the server is an hour ahead.
  const serverNow = START + 3_600_000
  clock.recordServerClockSample(serverNow - 200, START - 1_000, serverNow - 800)
  expect(clock.getServerNow()).toBe(serverNow)
  // Device time minus server time: a server that is ahead gives a negative offset.
  expect(clock.getServerClockOffset()).toBe(-3_600_000)

  const pressedAt = performance.now()
  vi.advanceTimersByTime(5_000)
  expect(clock.serverTimeAtPerfStamp(pressedAt)).toBe(serverNow)
})

test.each([
  ['without a time', undefined, START],
  ['that took 6 seconds', START + 50_000, START - 6_000],
])('ignores an answer %s', (_what, tServer, t0) => {
  clock.recordServerClockSample(tServer, t0)
  expect([clock.isServerClockFresh(), clock.getServerClockOffset()]).toEqual([false, 0])
})

test('a slow answer replaces a quick one only when it proves that one wrong', () => {
  clock.recordServerClockSample(START - 900, START - 1_000)
  // Half of the 1000 ms round trip is 500, so the server stands at START - 400 and the offset is
  // 400.
  expect([clock.getServerClockOffset(), clock.isServerClockRough()]).toEqual([400, true])
  clock.recordServerClockSample(START - 5, START - 10)
  // This answer may be off by 500 ms either way, which still allows the offset 0 from the 10 ms
  // round trip. The next one says 5000, too far away for that, and wins.
  clock.recordServerClockSample(START - 900, START - 1_000)
  expect([clock.getServerClockOffset(), clock.isServerClockRough()]).toEqual([0, false])
  clock.recordServerClockSample(START - 5_500, START - 1_000)
  expect(clock.getServerClockOffset()).toBe(5_000)
})

test('grows stale after 30 seconds and when the device clock jumps', () => {
  const listener = vi.fn()
  clock.subscribeServerClock(listener)
  const sample = () => clock.recordServerClockSample(Date.now(), Date.now())

  sample()
  vi.advanceTimersByTime(29_000)
  // Renews the freshness without calling the listener, as the estimate stays the same.
  sample()
  expect(listener).toHaveBeenCalledTimes(1)

  vi.advanceTimersByTime(31_000)
  expect(clock.isServerClockFresh()).toBe(false)
  sample()
  expect([clock.isServerClockFresh(), listener.mock.calls.length]).toEqual([true, 2])

  // Sets the wall clock ahead without letting that time pass, so the jump alone ends the
  // freshness.
  vi.setSystemTime(Date.now() + 10_000)
  expect(clock.isServerClockFresh()).toBe(false)
})

test('asks once a second at most, and only over a working connection', () => {
  const emit = vi.fn()
  const socket = { connected: false, emit }
  clock.requestServerClockPing(socket)
  expect(emit).not.toHaveBeenCalled()
  socket.connected = true
  clock.requestServerClockPing(socket)
  // The call while disconnected did not count: the first ping goes out at START, and the next may
  // follow 1000 ms later.
  vi.advanceTimersByTime(900)
  clock.requestServerClockPing(socket)
  expect(emit).toHaveBeenCalledExactlyOnceWith('halvo:ping', { t0: START })
  vi.advanceTimersByTime(100)
  clock.requestServerClockPing(socket)
  expect(emit).toHaveBeenCalledTimes(2)
})
