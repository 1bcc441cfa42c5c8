/*
 * Moves the system time and the timers apart, to check that a wait in `Clock` ends by the time and
 * not by how long a timer has run.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { HOUR_MS, MINUTE_MS } from '@protocol/durations'
import { Clock } from './clock'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('is at most a minute late after the machine has slept, or its clock was set', () => {
  const remind = vi.fn()
  new Clock().after(10 * HOUR_MS, remind)
  vi.advanceTimersByTime(HOUR_MS)
  // The time goes on, but not the timers.
  vi.setSystemTime(Date.now() + 9 * HOUR_MS)
  vi.advanceTimersByTime(MINUTE_MS)
  expect(remind).toHaveBeenCalledOnce()
})

it('waits on when the clock was set back', () => {
  const remind = vi.fn()
  new Clock().after(2 * HOUR_MS, remind)
  vi.setSystemTime(Date.now() - HOUR_MS)
  // The due time stays fixed, so three hours are left after the step back.
  vi.advanceTimersByTime(2 * HOUR_MS)
  expect(remind).not.toHaveBeenCalled()
  vi.advanceTimersByTime(HOUR_MS)
  expect(remind).toHaveBeenCalledOnce()
})
