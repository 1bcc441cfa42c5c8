/*
 * Walks a real history of two entries to check that a refused Back is undone unnoticed and an
 * agreed one is repeated.
 */
import { renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { watchHistorySteps } from '@/lib/guards/historySteps'
import { useAskBeforeBack } from './useAskBeforeBack'

it('stays at Back until the person agrees, and the router hears of nothing else', async () => {
  history.replaceState({ idx: 0 }, '', '/list')
  history.pushState({ idx: 1 }, '', '/edit')
  // This comes before `router` is added, because `stopImmediatePropagation` only holds back
  // listeners that were added later.
  watchHistorySteps()
  const router = vi.fn<() => void>()
  window.addEventListener('popstate', router)
  const answers = [false, true]
  const ask = vi.fn<() => Promise<boolean>>(async () => answers.shift() ?? false)
  renderHook(() => useAskBeforeBack(true, ask))

  history.back()
  await waitFor(() => expect(ask).toHaveBeenCalledTimes(1))
  // Back arrives at `idx` 0, so `steps` is 0 - 1 = -1 and `history.go(1)` returns to `/edit`.
  await waitFor(() => expect(location.pathname).toBe('/edit'))
  expect(router).not.toHaveBeenCalled()

  history.back()
  await waitFor(() => expect(router).toHaveBeenCalledTimes(1))
  expect([ask.mock.calls.length, location.pathname]).toEqual([2, '/list'])
})
