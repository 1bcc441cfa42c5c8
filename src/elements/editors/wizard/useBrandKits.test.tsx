/*
 * Checks, against a faked API, which of the loaded brand kits new elements start from.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { defaultBrandKit, useBrandKits } from './useBrandKits'

afterEach(() => vi.unstubAllGlobals())

it("starts new elements in the workspace's default kit, not in its oldest", async () => {
  // The default kit comes second, so that falling back to the first of the list would fail the
  // test.
  fakeApi({
    '*': () => [
      { id: 'a', name: 'Last year', isGlobalDefault: false },
      { id: 'b', name: 'This year', isGlobalDefault: true },
    ],
  })
  const { result } = renderHook(() => useBrandKits(), {
    wrapper: ({ children }) => <WithQueries>{children}</WithQueries>,
  })
  await vi.waitFor(() => expect(defaultBrandKit(result.current.data)?.name).toBe('This year'))
})
