/*
 * Drives `useAllRooms` through a failed room read and the next timed one, checking that loading
 * stays over.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import { useAllRooms } from './rooms'

const read = vi.fn(() => Promise.reject(new Error('down')))
// `read` is looked up only at render, because this hoisted factory runs before it is initialised.
vi.mock('../access/WorkspaceProvider', () => ({ useWorkspace: () => ({ client: { read } }) }))
vi.mock('@/lib/api/apiClient', () => ({ apiClient: { entities: { EventFolder: { list: async () => [] } } } }))
// Without retries, the first rejection settles the query at once.
vi.mock('./consoleClient', () => ({ CONSOLE_QUERY_RULES: { retry: false } }))

it('does not load again for a page with open dialogs when it tries again after a failure', async () => {
  vi.useFakeTimers()
  const { result } = renderHook(useAllRooms, { wrapper: WithQueries })
  await act(() => vi.advanceTimersByTimeAsync(10))
  expect(result.current.isLoading).toBe(false)
  // Never settles, so the second read is still in flight at the last check.
  read.mockReturnValue(new Promise(() => {}))
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(read).toHaveBeenCalledTimes(2)
  expect(result.current.isLoading).toBe(false)
  vi.useRealTimers()
})
