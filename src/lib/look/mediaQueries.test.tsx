/*
 * Runs the media query hooks against a simulated matchMedia. The stub computes its answers from
 * one mutable size, so a test can resize the page after a hook has subscribed and then call the
 * listeners. The first test compares three layout hooks at sizes around their limits, the second
 * follows one subscription from mount to unmount, and the last takes matchMedia away.
 */
import { act, renderHook } from '@testing-library/react'
import { describe, expect, it, vi } from 'vitest'
import {
  useIsCoarsePointer,
  useIsCompactLayout,
  useIsNarrowLayout,
  useIsNarrowViewport,
  useMediaQuery,
  usePrefersReducedMotion,
} from './mediaQueries'

/** A page of this size whose queries on width and height are answered as a browser would. */
function stubViewport(size: { width: number; height: number; fontSize: number }) {
  const lists = new Set<{ query: string; listener?: () => void }>()
  // A query without a width or height condition counts as a match, because every is true for an
  // empty list.
  const measures = (query: string) =>
    Array.from(query.matchAll(/\((min|max)-(width|height): (\d+)(px|em)\)/g)).every(
      ([, bound, side, amount, unit]) => {
        const limit = Number(amount) * (unit === 'em' ? size.fontSize : 1)
        const actual = side === 'width' ? size.width : size.height
        return bound === 'min' ? actual >= limit : actual <= limit
      },
    )
  vi.stubGlobal('matchMedia', (query: string) => {
    // Each call makes an entry, but only subscribing puts it into the set, so the reads that
    // useMediaQuery makes for its value never show in listening().
    const entry: { query: string; listener?: () => void } = { query }
    return {
      get matches() {
        return measures(query)
      },
      addEventListener: (_: string, listener: () => void) => {
        entry.listener = listener
        lists.add(entry)
      },
      removeEventListener: () => lists.delete(entry),
    }
  })
  return {
    resize(next: Partial<typeof size>) {
      Object.assign(size, next)
      for (const { listener } of lists) listener?.()
    },
    listening: () => Array.from(lists, ({ query }) => query),
  }
}

const useLayout = () => ({
  narrowViewport: useIsNarrowViewport(),
  narrowLayout: useIsNarrowLayout(),
  compactLayout: useIsCompactLayout(),
})

describe('media queries', () => {
  // At a font size of 20 px, 48em is 960 px, so a page 800 px wide has a narrow layout although
  // its viewport passes 768 px. In the last case 30em is 480 px, more than the height of 400, so
  // only the compact layout applies.
  it.each([
    { width: 767, height: 900, fontSize: 16, narrowViewport: true, narrowLayout: true, compactLayout: true },
    {
      width: 768,
      height: 900,
      fontSize: 16,
      narrowViewport: false,
      narrowLayout: false,
      compactLayout: false,
    },
    { width: 800, height: 900, fontSize: 20, narrowViewport: false, narrowLayout: true, compactLayout: true },
    {
      width: 900,
      height: 400,
      fontSize: 16,
      narrowViewport: false,
      narrowLayout: false,
      compactLayout: true,
    },
  ])('tells the layout of $width × $height at $fontSize px', ({ width, height, fontSize, ...expected }) => {
    stubViewport({ width, height, fontSize })
    expect(renderHook(useLayout).result.current).toEqual(expected)
  })

  it('follows the page, and a new query in place of the old one', () => {
    const page = stubViewport({ width: 1000, height: 900, fontSize: 16 })
    const { result, rerender, unmount } = renderHook(useMediaQuery, { initialProps: '(max-width: 767px)' })
    expect(result.current).toBe(false)
    act(() => page.resize({ width: 500 }))
    expect(result.current).toBe(true)
    rerender('(max-width: 400px)')
    expect(result.current).toBe(false)
    expect(page.listening()).toEqual(['(max-width: 400px)'])
    unmount()
    expect(page.listening()).toEqual([])
  })

  it('takes the careful answer where a page has no media queries', () => {
    // Every query now reads as false, and the hooks that negate a minimum size turn that into
    // true.
    vi.stubGlobal('matchMedia', undefined)
    const { result } = renderHook(() => ({
      ...useLayout(),
      coarse: useIsCoarsePointer(),
      reduced: usePrefersReducedMotion(),
    }))
    expect(result.current).toEqual({
      narrowViewport: false,
      narrowLayout: true,
      compactLayout: true,
      coarse: false,
      reduced: false,
    })
  })
})
