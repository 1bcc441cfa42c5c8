/*
 * Drives the hook with fake timers through a sleep of the device and the turn of a minute.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { useMinuteBoundaryClock } from './useMinuteBoundaryClock'

afterEach(() => void vi.useRealTimers())

it('shows the present minute once the device has slept, and the next one on time', () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 31, 22, 0, 30) })
  const { result } = renderHook(() => useMinuteBoundaryClock())
  const shown = () => result.current.toISOString().slice(5, 16)
  expect(shown()).toBe('01-31T22:00')

  vi.setSystemTime(Date.UTC(2026, 1, 1, 8, 0, 50))
  act(() => void document.dispatchEvent(new Event('visibilitychange')))
  expect(shown()).toBe('02-01T08:00')
  // The visibility event set a new timer for the 10 seconds left after 08:00:50; the first one
  // would still have 30 to go.
  act(() => void vi.advanceTimersByTime(10_000))
  expect(shown()).toBe('02-01T08:01')
})
