/*
 * Checks with fake timers when the banner begins its exit and when it reports that it is gone.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { TalkingPointBanner } from './TalkingPointBanner'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it('leaves after its time, which a new message starts anew and a redraw does not', () => {
  vi.useFakeTimers()
  const onAutoHide = vi.fn<() => void>()
  const banner = (words: string) => (
    <TalkingPointBanner talkingPoint={{ text: words, auto_hide_ms: 5000 }} onAutoHide={() => onAutoHide()} />
  )
  const { rerender } = render(banner('First'))
  const after = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms))
    return [screen.getByRole('status').hasAttribute('data-leaving'), onAutoHide.mock.calls.length]
  }
  after(4000)
  rerender(banner('Second'))
  // Eight seconds have passed in all, but just four since the text changed.
  expect(after(4000)).toEqual([false, 0])
  rerender(banner('Second'))
  // The redraw brought a new callback, yet the count reaches 5000 ms; the callback follows 300 ms
  // later.
  expect(after(1000)).toEqual([true, 0])
  expect(after(300)).toEqual([true, 1])
})
