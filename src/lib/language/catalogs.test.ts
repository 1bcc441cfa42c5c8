/*
 * Tests the catalog downloads against a mocked fetch: which failures mean a stale build, how
 * retries avoid caches, and how simultaneous loads share one request. Each test imports the module
 * afresh, so no catalog or failure carries over.
 */
import { beforeEach, expect, it, vi } from 'vitest'

const fetchMock = vi.fn<typeof fetch>()

const answer = (body: string, status = 200, type = 'application/json'): Response =>
  new Response(body, { status, headers: { 'content-type': type } })

/** Catalogs stay in memory for the life of a page: each test opens a new one. */
const openPage = () => import('./catalogs')

beforeEach(() => {
  // Without this, openPage would return the module already imported, with its filled maps.
  vi.resetModules()
  fetchMock.mockReset()
  vi.stubGlobal('fetch', fetchMock)
})

// Half a file fails to parse, which fetchCatalog turns into null and then into the same stale
// error as a list.
it.each([
  ['a missing file', answer('', 404), { staleAsset: true, message: 'Failed to fetch i18n catalog (404)' }],
  ['a failing server', answer('', 503), { staleAsset: false, message: 'Failed to fetch i18n catalog (503)' }],
  ['the page itself', answer('<!doctype html>', 200, 'text/html; charset=utf-8'), { staleAsset: true }],
  ['a list', answer('["Hola"]'), { staleAsset: true, message: 'Invalid i18n catalog payload' }],
  ['half a file', answer('{"Hello": "Ho'), { staleAsset: true }],
])('tells a stale build from a passing failure: %s', async (_name, response, expected) => {
  fetchMock.mockResolvedValue(response)
  const { fetchCatalog } = await openPage()
  await expect(fetchCatalog('/assets/es.json', 0)).rejects.toMatchObject(expected)
})

it('goes round every cache when it tries again', async () => {
  // Builds a new response per call, because a body can be read only once and this test downloads
  // twice.
  fetchMock.mockImplementation(async () => answer('{}'))
  const { fetchCatalog } = await openPage()
  await fetchCatalog('/assets/es.json', 1)
  await fetchCatalog('/assets/es.json?v=2', 2)
  expect(fetchMock.mock.calls.map(([address, options]) => [address, options?.cache])).toEqual([
    ['/assets/es.json?retry=1', 'reload'],
    ['/assets/es.json?v=2&retry=2', 'reload'],
  ])
})

it('downloads once for everybody who waits, and again after a failure', async () => {
  fetchMock.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  fetchMock.mockImplementation(async () => answer('{"Hello": "Hola"}'))
  const { findTranslation, hasCatalogFailed, loadCatalog } = await openPage()

  const [one, other] = await Promise.all([loadCatalog('es'), loadCatalog('es')])
  expect(fetchMock).toHaveBeenCalledTimes(1)
  expect(one).toBe(other)
  // The failed load resolves instead of rejecting, so the failure shows only here and in the
  // result.
  expect(hasCatalogFailed('es')).toBe(true)
  expect(findTranslation('es', 'Hello')).toBe('Hello')

  await loadCatalog('es', 1)
  // Answered from memory, so the count stays at two.
  await loadCatalog('es')
  expect(fetchMock).toHaveBeenCalledTimes(2)
  expect(hasCatalogFailed('es')).toBe(false)
  expect(findTranslation('es', 'Hello')).toBe('Hola')
  // Every object inherits "constructor"; a plain lookup would return that function instead of the
  // sentence.
  expect(findTranslation('es', 'constructor')).toBe('constructor')
})
