/*
 * Feeds followVisibleHeight a visual viewport made from a plain event target and reads the two
 * custom properties it writes on the root element.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { followVisibleHeight } from './followVisibleHeight'

afterEach(() => vi.unstubAllGlobals())

it('tells what a keyboard leaves to see, but follows no pinch', () => {
  const viewport = Object.assign(new EventTarget(), { scale: 1, height: 800, offsetTop: 0 })
  vi.stubGlobal('visualViewport', viewport)
  const root = document.documentElement
  vi.spyOn(root, 'clientHeight', 'get').mockReturnValue(800)
  const page = new AbortController()
  followVisibleHeight(page.signal)
  const read = () =>
    ['--studio-viewport-height', '--studio-viewport-top'].map((name) => root.style.getPropertyValue(name))
  const change = (values: object) => {
    Object.assign(viewport, values)
    viewport.dispatchEvent(new Event('resize'))
    return read()
  }
  // The viewport is as high as the root's 800, so nothing is covered and both properties stay
  // empty.
  expect(read()).toEqual(['', ''])
  expect(change({ height: 460, offsetTop: 310 })).toEqual(['460px', '310px'])
  // At scale 2 the smaller height comes from zooming, so the last values stay.
  expect(change({ height: 230, scale: 2 })).toEqual(['460px', '310px'])
  expect(change({ height: 800, scale: 1, offsetTop: 0 })).toEqual(['', ''])

  change({ height: 460 })
  // Aborting clears the properties and ends the following: the next resize leaves them empty.
  page.abort()
  expect(read()).toEqual(['', ''])
  expect(change({ height: 400 })).toEqual(['', ''])
})
