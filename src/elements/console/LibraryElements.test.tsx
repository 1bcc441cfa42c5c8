/*
 * Checks that a library of 30 elements is drawn in portions. The browser's IntersectionObserver is
 * replaced by a stub whose callback the test fires by hand, standing for the end of the grid
 * coming into view.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { clearAuthStore, setAuthToken } from '@/lib/session/tokenStore'
import { fakeApi, tokenOf } from '@/lib/testing/fakeApi'
import { LibraryElements } from './LibraryElements'
import { createConsoleLibrary } from './state/consoleLibrary'
import { LibraryTab } from './state/LibraryTab'

afterEach(() => {
  // Globals and the session outlive a test, so they are reset together with the rendered tree.
  cleanup()
  clearAuthStore()
  vi.unstubAllGlobals()
})

it('draws the cards of a large library as they come near the view', async () => {
  let reachEnd = () => {}
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(onChange: (entries: object[]) => void) {
        // Keeps the callback of the latest observer, so that calling reachEnd reports the end as
        // visible.
        reachEnd = () => onChange([{ isIntersecting: true }])
      }
      observe() {}
      disconnect() {}
    },
  )
  // Pads the number to 24 characters, so 7 becomes 23 zeros and a 7, and each id is distinct.
  const idOf = (place: number) => String(place).padStart(24, '0')
  const elements = Array.from({ length: 30 }, (_, index) => ({
    id: idOf(index),
    type: 'timer',
    name: `Timer ${index}`,
  }))
  setAuthToken(tokenOf('me'), { remember: true })
  fakeApi({ 'GET /entities/element': () => elements, '*': () => [] })
  const tab = new LibraryTab(createConsoleLibrary())
  // Loading before rendering makes the first render show cards rather than skeletons.
  await tab.library.store.loaded()
  render(<LibraryElements tab={tab} />)
  const cards = () => screen.getAllByRole('article').length
  expect(cards()).toBe(24)
  act(() => reachEnd())
  // The next portion would be 12, but only 6 elements are left: 24 + 6 = 30.
  expect(cards()).toBe(30)
})
