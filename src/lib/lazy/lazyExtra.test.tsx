/*
 * Runs the retry schedule of `lazyExtra` on fake timers, reading the outcome from what Suspense
 * shows: the fallback while tries remain, then the part or nothing.
 */
import { act, render } from '@testing-library/react'
import { Suspense } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { lazyExtra } from './lazyPage'

afterEach(() => void vi.useRealTimers())

it.each([
  ['is there after an outage of a minute', 3, 'Chat'],
  ['is left out when it cannot be loaded for longer', 4, ''],
])('what a page can do without %s', async (_, failures, shown) => {
  vi.useFakeTimers()
  const load = vi.fn<() => Promise<{ default: () => string }>>(async () => ({ default: () => 'Chat' }))
  // The delays of 2, 10 and 60 seconds put the four tries at 0, 2, 12 and 72 seconds. Three
  // failures leave the last try to succeed; a fourth makes it render nothing. At 71 seconds both
  // cases are still waiting.
  for (let failed = 0; failed < failures; failed += 1) load.mockRejectedValueOnce(new Error('offline'))
  const Extra = lazyExtra(load)
  const { container } = render(
    <Suspense fallback="Loading">
      <Extra />
    </Suspense>,
  )
  await act(() => vi.advanceTimersByTimeAsync(71_000))
  expect(container.textContent).toBe('Loading')
  await act(() => vi.advanceTimersByTimeAsync(5_000))
  expect(container.textContent).toBe(shown)
})

it('asks again as soon as the network is back, however long it was gone', async () => {
  vi.useFakeTimers()
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const load = vi.fn<() => Promise<{ default: () => string }>>(async () => ({ default: () => 'Chat' }))
  load.mockRejectedValueOnce(new Error('offline'))
  const Extra = lazyExtra(load)
  const { container } = render(
    <Suspense fallback="Loading">
      <Extra />
    </Suspense>,
  )
  await act(() => vi.advanceTimersByTimeAsync(300_000))
  // The 2-second delay is long over, but the next try is held until the `online` event, so no
  // retries are used up meanwhile.
  expect(load).toHaveBeenCalledTimes(1)
  onLine.mockRestore()
  window.dispatchEvent(new Event('online'))
  await act(() => vi.advanceTimersByTimeAsync(1_000))
  expect(container.textContent).toBe('Chat')
})
