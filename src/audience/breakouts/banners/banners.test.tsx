/*
 * Runs the two banners on fake time and checks what is on the screen after each step. The clock
 * that Date reads is faked too, so end times built from it move along with the timers.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BreakoutCountdownBanner } from './BreakoutCountdownBanner'
import { HostMessageBanner } from './HostMessageBanner'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * State changes and effects are applied when act ends, so a timer that an effect starts only runs
 * in the next pass.
 */
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const time = () => screen.getByRole('timer').textContent

it('counts down, and asks to wrap up once for each end time', () => {
  const banner = (seconds: number) => (
    <BreakoutCountdownBanner isActive endsAt={Date.now() + seconds * 1000} notifyBeforeMinutes={1} />
  )
  const notice = () => screen.queryByText('Breakout session ending in 1 minute')
  const { rerender } = render(banner(75 * 60))
  expect(time()).toBe('75:00')
  rerender(banner(61))
  expect([time(), notice(), screen.queryByText('Ending soon')]).toEqual(['1:01', null, null])
  // The clock goes from 61 to 60 seconds, the point at which both the notice and the ending label
  // begin.
  pass(1_000)
  expect([notice(), screen.queryByText('Ending soon')]).not.toContain(null)
  pass(10_000)
  expect(notice()).toBeNull()
  // A new end time remounts the time part, so the notice that had expired shows again.
  rerender(banner(30))
  expect(notice()).not.toBeNull()
  rerender(banner(-5))
  expect([time(), notice()]).toEqual(['0:00', null])
})

it('keeps a message of the host while it is pointed at or has the focus', () => {
  const onDismiss = vi.fn<(id: number) => void>()
  render(<HostMessageBanner broadcasts={[{ id: 7, message: 'Hello' }]} onDismiss={onDismiss} />)
  fireEvent.pointerEnter(screen.getByRole('status'))
  pass(30_000)
  screen.getByRole('region').focus()
  fireEvent.pointerLeave(screen.getByRole('status'))
  // The 6,250 ms for Hello are over, but the focus in the list turns the dismissal into a check
  // every second.
  pass(30_000)
  pass(1_000)
  expect(onDismiss).not.toHaveBeenCalled()
  screen.getByRole('region').blur()
  // The first second lets the check mark the card as leaving; the next one covers the 300 ms until
  // it is dismissed.
  pass(1_000)
  pass(1_000)
  expect(onDismiss).toHaveBeenCalledWith(7)
})
