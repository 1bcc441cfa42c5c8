/*
 * Drives the retry loop with fake timers and a stubbed `fetch`. The module is imported only after
 * the reset and the stub, so each start gets fresh module state.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

beforeEach(() => {
  vi.resetModules()
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

async function startWith(fetchCatalog: () => Promise<Response>) {
  const fetchMock = vi.fn(fetchCatalog)
  vi.stubGlobal('fetch', fetchMock)
  const { keepCatalogLoaded } = await import('./keepCatalogLoaded')
  return { stop: keepCatalogLoaded('es'), fetchMock }
}

it('reports a stale build once its retries are used up, and starts again when the browser is back online', async () => {
  const stale = vi.fn()
  window.addEventListener('vite:preloadError', stale)
  const { stop, fetchMock } = await startWith(async () => new Response('', { status: 404 }))
  // Tries fall at 0, 1,000, 4,000 and 14,000 ms, so 13,900 is just before the last one and 14,100
  // just after it.
  await vi.advanceTimersByTimeAsync(13_900)
  expect(stale).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  expect(fetchMock).toHaveBeenCalledTimes(4)
  expect(stale.mock.calls[0]?.[0]).toMatchObject({ cancelable: true, payload: { staleAsset: true } })

  window.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(0)
  expect(fetchMock).toHaveBeenCalledTimes(5)
  stop()
  // Stopping removes the listener and clears the 3-second retry that the fifth, failed request had
  // scheduled.
  window.dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetchMock).toHaveBeenCalledTimes(5)
  window.removeEventListener('vite:preloadError', stale)
})
