/*
 * Checks how a path is sorted into a page key, a public or private page, and the root.
 */
import { expect, it } from 'vitest'
import { classifyRoutePath } from './classifyRoutePath'

// Keys come out in lower case, and an unknown single segment such as `/MyRoom` counts as public.
// `/%E0%A4%A` is cut off within its encoding and can't be decoded; it gives an empty key and stays
// private.
it.each([
  ['/', 'dashboard', false],
  ['/Admin/team', 'admin', false],
  ['/shared/clip/abc', 'sharedclip', true],
  ['/Shared/abc', 'sharedpresentation', true],
  ['/recording/abc', 'replay', true],
  ['/recording-preview/abc', 'replay', true],
  ['/MyRoom', 'myroom', true],
  ['/agency', 'agency', false],
  ['/%E0%A4%A', '', false],
])('%s shows "%s"', (path, currentPageKey, isPublicPage) => {
  expect(classifyRoutePath(path)).toEqual({ currentPageKey, isPublicPage, isRootPath: path === '/' })
})

it('opens the root of an agency’s own site to everybody', () => {
  // The flag opens the root alone; the dashboard stays private on an agency's site.
  expect(classifyRoutePath('/', true).isPublicPage).toBe(true)
  expect(classifyRoutePath('/Dashboard', true).isPublicPage).toBe(false)
})
