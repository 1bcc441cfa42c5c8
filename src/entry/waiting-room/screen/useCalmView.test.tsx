/*
 * Checks with fake timers which status a guest sees while the connection comes and goes. Each test
 * feeds `useCalmView` a series of states and moves the clock to either side of its 2,500 ms limit.
 */
import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import type { WaitingRoomGuestStatus } from '../guest/judgeAdmission'
import { useCalmView } from './useCalmView'

// Vitest runs the returned function after each test, which brings the real timers back.
beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

function watch(status: WaitingRoomGuestStatus, hostOnline: boolean | null) {
  const { result, rerender } = renderHook(useCalmView, { initialProps: { status, hostOnline } })
  return { sees: () => result.current, becomes: rerender }
}

it('keeps a short loss of the connection to itself, and tells of a long one', () => {
  const guest = watch('waiting', true)
  const calm = { status: 'waiting', isHostHere: true }
  guest.becomes({ status: 'connecting', hostOnline: null })
  act(() => void vi.advanceTimersByTime(2_000))
  expect(guest.sees()).toMatchObject(calm)
  guest.becomes({ status: 'waiting', hostOnline: null })
  expect(guest.sees()).toMatchObject(calm)

  // The second loss starts a timer of its own: the 2,000 ms of the first don't count, and these
  // 3,000 ms exceed the limit by themselves.
  guest.becomes({ status: 'connecting', hostOnline: null })
  act(() => void vi.advanceTimersByTime(3_000))
  expect(guest.sees()).toEqual({ status: 'connecting', settled: 'waiting', isHostHere: false })
  guest.becomes({ status: 'waiting', hostOnline: false })
  expect(guest.sees()).toMatchObject({ status: 'waiting', isHostHere: false })
})

it('shows at once that somebody who was refused asks again', () => {
  const guest = watch('denied', true)
  // No time passes before the check, because a refusal isn't held on to as a waiting state is.
  guest.becomes({ status: 'connecting', hostOnline: null })
  expect(guest.sees().status).toBe('connecting')
})

it('expects what the room lookup has said until the waiting room answers, or takes too long', () => {
  const { result, rerender } = renderHook(
    ({ status }) => useCalmView({ status, hostOnline: null }, 'waiting-for-session'),
    {
      initialProps: { status: 'idle' as WaitingRoomGuestStatus },
    },
  )
  // 'idle' and 'connecting' both count as away, so this change doesn't restart the timer.
  rerender({ status: 'connecting' })
  expect(result.current.status).toBe('waiting-for-session')
  act(() => void vi.advanceTimersByTime(3_000))
  expect(result.current.status).toBe('connecting')
  rerender({ status: 'waiting' })
  expect(result.current.status).toBe('waiting')
})
