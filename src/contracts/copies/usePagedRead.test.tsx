/*
 * Checks how `usePagedRead` treats the two kinds of failure, with a fake source of three pages. A
 * lost connection keeps the pages and the place; a refusal throws both away.
 */
import { act, renderHook, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import { contractsError } from '../core/client/errors'
import { usePagedRead } from './usePagedRead'

it('keeps its pages when the connection fails, and begins anew after a refusal', async () => {
  // Page 1 points to 2, page 2 to 3, and page 3 ends with null. A missing cursor stands for page
  // 1.
  const readPage = vi.fn(async (cursor = 1) => ({ nextCursor: cursor < 3 ? cursor + 1 : null }))
  const { result } = renderHook(() => usePagedRead(['pages'], readPage), { wrapper: WithQueries })
  const showsPages = async (count: number, errorCode: string | null) => {
    await waitFor(() => expect(result.current.isLoading).toBe(false))
    expect([result.current.pages.length, result.current.errorCode]).toEqual([count, errorCode])
  }
  await showsPages(1, null)
  // Each row is one `loadMore`: the failure to inject, then the pages and code expected. The pages
  // go 1, 2, 0, 1.
  for (const [failure, pages, code] of [
    [new TypeError('Failed to fetch'), 1, 'failed'],
    [null, 2, null],
    [contractsError('copy_deleted', 410), 0, 'copy_deleted'],
    [null, 1, null],
  ] as const) {
    // Fails only the next call, so a null row gets a real page.
    if (failure) readPage.mockRejectedValueOnce(failure)
    await act(async () => void result.current.loadMore())
    await showsPages(pages, code)
  }
  // Page 2 is asked for twice because its first read failed. After page 3 is refused, reading
  // restarts without a cursor.
  expect(readPage.mock.calls.map(([cursor]) => cursor)).toEqual([undefined, 2, 2, 3, undefined])
  expect(result.current.hasMore).toBe(true)
})
