/*
 * Renders the hook with a stub store that has only `reload`, then fires both events of a return in
 * a row. The second must find the first read still running and add none.
 */
import { renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { ElementLibraryStore } from './ElementLibraryStore'
import { useReadOnReturn } from './useReadOnReturn'

it('reads the library once for each return to its screen, of which browsers tell twice', async () => {
  const reload = vi.fn(async () => {})
  renderHook(() => useReadOnReturn({ reload } as unknown as ElementLibraryStore))
  for (const returns of [1, 2]) {
    document.dispatchEvent(new Event('visibilitychange'))
    window.dispatchEvent(new Event('focus'))
    await vi.waitFor(() => expect(reload).toHaveBeenCalledTimes(returns))
  }
})
