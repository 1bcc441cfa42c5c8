/*
 * Renders loaders on a fake clock, with recording mode as a switch, and reads the result from `sl`
 * classes and data attributes. The chosen scene and the last loader to leave live in module
 * variables of `useLoaderScene`, so they carry over from one test to the next. The last group
 * checks the choice of brand without rendering.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { LOADER_SCENES } from '@/lib/loader/loaderScenes'
import { buildLoaderBrand } from './loaderBrand'
import { LoaderMark } from './LoaderMark'
import { LoaderScene } from './LoaderScene'

/**
 * `vi.mock` is moved above the imports, so the object that its factory uses is hoisted too. The
 * flag is read at each call, which lets a test switch it before rendering.
 */
const recorder = vi.hoisted(() => ({ isOn: false }))
vi.mock('@/lib/live/recorderMode', () => ({ isRecorderMode: () => recorder.isOn }))

/**
 * The scene may be picked at random, so a playful line is checked against those of all scenes.
 */
const LINES = LOADER_SCENES.flatMap(({ lines }) => lines)
const find = (selector: string) => document.querySelector<HTMLElement>(selector)

beforeEach(() => {
  // `performance` is faked along with the timers because the copy line is computed from one and
  // scheduled by the other.
  vi.useFakeTimers({ now: 0, toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] })
  recorder.isOn = false
})
afterEach(() => {
  // Must run before the real clock returns: a leaving loader records its time, and a real
  // timestamp could make the next test's loader look like a takeover.
  cleanup()
  vi.useRealTimers()
  document.documentElement.removeAttribute('data-boot-owner-page')
})

describe('LoaderScene', () => {
  // Lines rotate unless the loader is small and has a label; then the label itself is the visible
  // copy. An empty label falls back to the general status text.
  it.each([
    { variant: 'panel', label: 'Loading guests', status: 'Loading guests', isPlayful: true, hasRail: true },
    { variant: 'panel', label: '', status: 'Loading…', isPlayful: true, hasRail: true },
    {
      variant: 'compact',
      label: 'Loading guests',
      status: 'Loading guests',
      isPlayful: false,
      hasRail: false,
    },
    { variant: 'compact', label: '', status: 'Loading…', isPlayful: true, hasRail: false },
  ] as const)('$variant with label "$label"', ({ variant, label, status, isPlayful, hasRail }) => {
    render(<LoaderScene variant={variant} label={label} />)
    expect(screen.getByRole('status').querySelector('.sl-sr')?.textContent).toBe(status)
    const copy = find('.sl-copy')?.textContent
    expect(isPlayful ? LINES : [status]).toContain(copy)
    expect(find('.sl-detail')?.textContent).toBe(hasRail ? status : undefined)
    expect(find('.sl-rail') !== null).toBe(hasRail)
  })

  it('draws nothing in a recording but keeps its place', () => {
    recorder.isOn = true
    render(
      <>
        <LoaderScene variant="page" label="Loading" data-testid="place" />
        <LoaderMark />
      </>,
    )
    const place = screen.getByTestId('place')
    // The exact match also proves that the entrance class is absent.
    expect(place.className).toBe('sl sl--page')
    expect(place.dataset['slBrand']).toBe('neutral')
    expect(place.childNodes).toHaveLength(0)
    expect(screen.queryByRole('status')).toBeNull()
    expect(find('.sl--bare')).toBeNull()
  })

  it('enters once: a loader in the place of another goes on without a second entrance', () => {
    // Loaders of earlier tests left at 0 ms on their own clocks. At 1,000 ms that is past the 200
    // ms takeover window, so the first loader here counts as new.
    vi.advanceTimersByTime(1_000)
    const { rerender } = render(<LoaderScene key="one" />)
    expect(find('.sl')?.classList).toContain('sl--enter')
    const scene = find('.sl')?.dataset['slScene']

    // A new key unmounts the first loader and mounts the second in one commit, 0 ms apart, which
    // is within the window.
    rerender(<LoaderScene key="two" />)
    expect(find('.sl')?.classList).not.toContain('sl--enter')
    expect(find('.sl')?.dataset['slScene']).toBe(scene)
    expect(find('.sl-copy')?.classList).toContain('sl-copy--still')

    const firstLine = find('.sl-copy')?.textContent
    // Moves the clock from 1,000 to 4,300 ms, across a change of line. The paragraph is keyed by
    // its text, so the element has to be looked up again.
    act(() => void vi.advanceTimersByTime(3_300))
    expect(find('.sl-copy')?.textContent).not.toBe(firstLine)
    expect(find('.sl-copy')?.classList).not.toContain('sl-copy--still')
  })

  it('stays gray on pages whose owner is not known yet, until a brand is given', () => {
    // Only the presence of the attribute counts, not its value. It is consulted just for loaders
    // without a brand, so the brand given below overrides it.
    document.documentElement.setAttribute('data-boot-owner-page', '')
    const { rerender } = render(<LoaderScene />)
    expect(find('.sl')?.dataset['slBrand']).toBe('neutral')
    const kit = { colors: { primary: '#e11d48', accent: '#fbbf24' } }
    rerender(<LoaderScene brand={buildLoaderBrand({ brandKit: kit })} />)
    expect(find('.sl')?.dataset['slBrand']).toBeUndefined()
    expect(find('.sl')?.style.getPropertyValue('--sl-accent')).toBe('#fbbf24')
  })
})

// Numbers become pixels; strings are passed on as they are.
it.each([
  [132, '132px'],
  ['min(36vw, 148px)', 'min(36vw, 148px)'],
])('LoaderMark of size %s', (size, width) => {
  render(<LoaderMark size={size} />)
  expect(find('.sl--bare')?.style.getPropertyValue('--sl-size')).toBe(width)
})

describe('buildLoaderBrand', () => {
  const owner = { logoUrl: '/l.png', name: 'Acme', isCustom: true, hasCustomLogo: true, hasCustomName: true }
  // Pending wins even over known colors. Without colors, a custom owner gives gray and no owner
  // gives the product's look; a single color serves as the accent too.
  it.each([
    ['pending', { pending: true, brandKit: { colors: { primary: '#fff' } } }, 'neutral'],
    ['no brand', {}, 'product'],
    ['a brand without colors', { ownerBrand: owner }, 'neutral'],
    [
      'a brand with one color',
      { ownerBrand: owner, brandKit: { colors: { primary: '#f00' } } },
      { primary: '#f00', accent: '#f00' },
    ],
  ])('%s', (_name, facts, expected) => {
    expect(buildLoaderBrand(facts)).toEqual(expected)
  })
})
