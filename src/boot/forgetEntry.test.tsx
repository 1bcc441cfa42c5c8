import { expect, it, vi } from 'vitest'

const OUTSIDE = 'https://shop.example.com/'

it.each([
  ['reload', OUTSIDE, 'kept'],
  ['back_forward', OUTSIDE, 'kept'],
  ['navigate', `${location.origin}/Login`, 'kept'],
  ['navigate', OUTSIDE, null],
  ['navigate', `${location.origin}.example.com/`, null],
  ['navigate', '', null],
])('what a tab knows of its last entry, after a "%s" from "%s": %s', async (type, referrer, left) => {
  const keys = ['halvo-prejoin-completion', 'halvo-rejoin:/demo']
  for (const key of keys) sessionStorage.setItem(key, 'kept')
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue([{ type } as PerformanceNavigationTiming])
  vi.spyOn(document, 'referrer', 'get').mockReturnValue(referrer)
  vi.resetModules()
  await import('./forgetEntry')
  expect(keys.map((key) => sessionStorage.getItem(key))).toEqual([left, left])
})
