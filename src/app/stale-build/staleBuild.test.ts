import { describe, expect, it, vi } from 'vitest'
import { reloadWithCacheBust } from '@/lib/lazy/reloadPage'
import { staleAssetSignature } from '@/lib/lazy/staleAssetSignature'
import { fetchBuildInfo, readNewerBuild } from './buildInfo'
import { createBuildNotice, SNOOZE_MS } from './buildNotice'
import { judgeLoadFailure } from './staleBuildGuard'

it.each([
  [
    'Failed to fetch dynamically imported module: https://app.example.com/assets/Viewer-a1.js',
    '/assets/Viewer-a1.js',
  ],
  ['Unable to preload CSS for /assets/Viewer-a1.css', '/assets/Viewer-a1.css'],
  ['Loading chunk 12_x failed.', 'Loading chunk 12_x failed'],
  ['Importing a module script failed.', 'Importing a module script failed'],
  ['ChunkLoadError', 'ChunkLoadError'],
  ['x is not a function', ''],
  [undefined, ''],
])('recognizes a missing file in "%s"', (message, signature) => {
  expect(staleAssetSignature(message)).toBe(signature)
})

describe('a file of the build that is gone', () => {
  // With all facts false the verdict is a reload, so a row names only what it changes.
  const facts = {
    isStyleSheet: false,
    isLive: false,
    hasUnsavedWork: false,
    isReloadUseless: false,
    wasReloaded: false,
  }
  it.each([
    [{}, 'reload'],
    [{ isStyleSheet: true }, 'reload'],
    [{ wasReloaded: true }, 'fail'],
    [{ wasReloaded: true, isStyleSheet: true }, 'continue'],
    [{ isReloadUseless: true }, 'fail'],
    [{ hasUnsavedWork: true }, 'fail'],
    [{ hasUnsavedWork: true, isStyleSheet: true }, 'continue'],
    [{ isLive: true }, 'fail'],
    [{ isLive: true, isStyleSheet: true }, 'continue'],
  ])('with %o means: %s', (more, action) => {
    expect(judgeLoadFailure({ ...facts, ...more }).action).toBe(action)
  })
})

it('reloads under an address that no cache knows, and keeps the rest of it', () => {
  const replace = vi.fn()
  // The old `_hv=5` must go, or the address would grow with each reload. The new one follows `c=2`
  // and stays before the hash.
  const page = { location: { href: 'https://app.example.com/a?b=1&_hv=5&c=2#d', replace } }
  reloadWithCacheBust(page as unknown as Window, 77)
  expect(replace).toHaveBeenCalledWith('https://app.example.com/a?b=1&c=2&_hv=77#d')
})

describe('the build that the site serves', () => {
  // The second row keeps the id and is one second later, yet newer: the time decides. The fifth
  // has a later time but no id, and is refused.
  const running = { id: 'a', builtAt: '2026-01-02T00:00:00.000Z' }
  it.each([
    [{ id: 'b', builtAt: '2026-01-03T00:00:00.000Z' }, true],
    [{ id: 'a', builtAt: '2026-01-02T00:00:01.000Z' }, true],
    [{ ...running }, false],
    [{ id: 'b', builtAt: '2026-01-01T00:00:00.000Z' }, false],
    [{ builtAt: '2026-01-03T00:00:00.000Z' }, false],
    [null, false],
  ])('%o is newer: %s', (answer, isNewer) => {
    expect(readNewerBuild(answer, running) !== null).toBe(isNewer)
  })

  it('is not read from an HTML page that a server sends for everything', async () => {
    // Such a response has status 200, so it passes the `ok` check and fails only when parsed.
    vi.stubGlobal('fetch', () => Promise.resolve(new Response('<!doctype html>')))
    await expect(fetchBuildInfo()).rejects.toThrow('Build info check returned non-JSON content')
  })
})

it('offers a build once, hides the offer where it disturbs, and comes back after a snooze', () => {
  let now = 0
  let later = () => {}
  const shown: string[] = []
  const notice = createBuildNotice(
    {
      show: ({ onLater }) => {
        shown.push('show')
        later = onLater
      },
      // The real notice calls `onLater` whenever it closes, also when the code hides it.
      hide: () => {
        shown.push('hide')
        later()
      },
    },
    () => now,
  )
  const build = { id: 'b', builtAt: '2026-01-03' }
  // Offered before `allow`, the build is kept but not shown.
  notice.offer(build)
  expect(shown).toEqual([])
  notice.allow(true)
  notice.offer(build)
  expect(shown).toEqual(['show'])
  notice.allow(false)
  notice.allow(true)
  expect(shown).toEqual(['show', 'hide', 'show'])
  later()
  notice.offer(build)
  expect(shown).toEqual(['show', 'hide', 'show', 'hide'])
  // The snooze began at 0 and ends at 3,600,000; at exactly that time `now() < until` is false, so
  // the offer returns.
  now = SNOOZE_MS
  notice.offer(build)
  expect(shown.at(-1)).toBe('show')
})
