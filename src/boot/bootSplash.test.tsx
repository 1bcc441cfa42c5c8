/*
 * Runs two boot scripts for what they do on import: the overlay for a tab that the browser had
 * discarded, and the splash where lookbehind patterns fail. The page is prepared first, because
 * the scripts read it as they load.
 */
import { expect, it, vi } from 'vitest'
import { renderLoaderSplash } from '@/lib/loader/loaderSplash'

it.each([
  ['/demo', 'Rejoining your meeting…'],
  ['/Dashboard', 'Loading'],
])('a tab that went to sleep at %s comes back with "%s"', async (path, shown) => {
  window.history.replaceState(null, '', path)
  document.body.innerHTML = '<div id="root">Loading</div>'
  Object.assign(document, { wasDiscarded: true })
  // Without the reset the second row would get the cached module, which doesn't run again.
  vi.resetModules()
  await import('./rejoinOverlay')
  expect(document.body.textContent).toContain(shown)
  Object.assign(document, { wasDiscarded: undefined })
})

it('says so where the browser is too old for the application, instead of loading for ever', async () => {
  document.body.innerHTML = renderLoaderSplash()
  // Fails for the one pattern that the splash probes with and builds other expressions as usual.
  const construct = (Usual: RegExpConstructor, [pattern, flags]: [string, string?]) => {
    if (pattern === '(?<=a)b')
      throw new SyntaxError('Invalid regular expression: invalid group specifier name')
    return new Usual(pattern, flags)
  }
  vi.stubGlobal('RegExp', new Proxy(RegExp, { construct }))
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['pt-PT'])
  await import('./bootSplash')
  vi.unstubAllGlobals()
  expect(document.querySelector('[role=alert]')?.textContent).toMatch(/antigo demais/)
})
