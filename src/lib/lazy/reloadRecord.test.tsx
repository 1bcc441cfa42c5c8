/*
 * Simulates reloads by importing the module anew, while session storage and the window's name live
 * on as they do in a tab. Both carriers of the record are covered.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { STALE_RELOAD_WINDOW_MS } from './reloadRecord'

/** A page load: what the module remembers is gone, what the tab keeps is not. */
async function loadPage() {
  // Drops the record held in the module's memory, so that a later check can only find what the tab
  // carried over.
  vi.resetModules()
  const record = await import('./reloadRecord')
  record.restoreWindowName()
  return record
}

beforeEach(() => {
  sessionStorage.clear()
  window.name = 'my window'
})

it('remembers over the reload that this build was reloaded for, and for five minutes only', async () => {
  ;(await loadPage()).recordReloadAttempt('a', 1000)
  const { hasRecentReloadFor } = await loadPage()
  expect(hasRecentReloadFor('a', 1000 + STALE_RELOAD_WINDOW_MS - 1)).toBe(true)
  // The window is exclusive at its end: at exactly 300,000 ms the record no longer counts.
  expect(hasRecentReloadFor('a', 1000 + STALE_RELOAD_WINDOW_MS)).toBe(false)
  expect(hasRecentReloadFor('b', 1001)).toBe(false)
})

it('carries the record in the window’s name where storage is blocked, and gives the name back', async () => {
  vi.spyOn(window, 'sessionStorage', 'get').mockImplementation(() => {
    throw new Error('blocked')
  })
  const before = await loadPage()
  before.recordReloadAttempt('a', 1000)
  // The second record must take the original name out of the first marker, not wrap the marker
  // itself as the name.
  before.recordReloadAttempt('a', 2000)
  expect(window.name).not.toBe('my window')
  const { hasRecentReloadFor } = await loadPage()
  expect(window.name).toBe('my window')
  expect(hasRecentReloadFor('a', 2001)).toBe(true)
})
