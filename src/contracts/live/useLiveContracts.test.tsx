/*
 * Checks when `useLiveContracts` reads again: after news of its own session, even in the middle of
 * a read, and in a hidden page not before it is visible. News is dispatched on `window` as the
 * room's event, and time is faked, so the calls can be counted exactly.
 */
import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import { useLiveContracts } from './useLiveContracts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const changeIn = (sessionId: string) =>
  window.dispatchEvent(new CustomEvent('halvo:contracts-changed', { detail: { sessionId } }))

/** Each answer takes a second, and is the number of its question. */
function follow() {
  const read = vi.fn(async () => {
    const count = read.mock.calls.length
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return count
  })
  // A minute is longer than the whole first test, so its second read can only come from the news.
  const query = { queryKey: ['copies'], queryFn: read, refreshMs: 60_000 }
  const { result } = renderHook(
    () => useLiveContracts({ ...query, sessionId: 's1', afterNewsMs: [200, 200] }),
    { wrapper: WithQueries },
  )
  return { read, shown: () => result.current.data }
}

it('reads again for news that comes during a read, and not for another session', async () => {
  const { read, shown } = follow()
  // Both arrive while the first read is under way, and together they cause one more.
  changeIn('s1')
  changeIn('s1')
  await pass(5000)
  changeIn('s2')
  await pass(5000)
  expect([read.mock.calls.length, shown()]).toEqual([2, 2])
})

it('reads in a hidden page only once it is looked at', async () => {
  const { read } = follow()
  await pass(5000)
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const state = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  changeIn('s1')
  // Three turns of the timer fall into this time, and none may read.
  await pass(200_000)
  expect(read).toHaveBeenCalledTimes(1)
  isHidden.mockReturnValue(false)
  state.mockReturnValue('visible')
  // TanStack Query listens for this event on `window` to learn that the page is visible again.
  window.dispatchEvent(new Event('visibilitychange'))
  await pass(5000)
  expect(read).toHaveBeenCalledTimes(2)
})
