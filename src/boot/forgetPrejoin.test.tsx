/*
 * Checks after which navigations a tab forgets that it was ready for a room. The script decides on
 * import, so storage, navigation type and referrer are set first.
 */
import { expect, it, vi } from 'vitest'

const OUTSIDE = 'https://shop.example.com/'

// A host that continues the page's origin with ".example.com" lacks the slash after it and counts
// as outside.
it.each([
  ['reload', OUTSIDE, 'kept'],
  ['back_forward', OUTSIDE, 'kept'],
  ['navigate', `${location.origin}/Login`, 'kept'],
  ['navigate', OUTSIDE, null],
  ['navigate', `${location.origin}.example.com/`, null],
  ['navigate', '', null],
])('what a tab has chosen for a room, after a "%s" from "%s": %s', async (type, referrer, left) => {
  sessionStorage.setItem('halvo-prejoin-completion', 'kept')
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ type } as PerformanceNavigationTiming])
  vi.spyOn(document, 'referrer', 'get').mockReturnValue(referrer)
  vi.resetModules()
  await import('./forgetPrejoin')
  expect(sessionStorage.getItem('halvo-prejoin-completion')).toBe(left)
})
