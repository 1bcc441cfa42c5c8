/*
 * Checks the parts of motion that need a page: reaction confetti, click bursts and timelines. The
 * painter, the motion setting and `animate` are replaced, so the tests look at the calls made and
 * not at pixels. The confetti tests depend on their order: the first expects no canvas yet, and
 * the second creates one.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { fireReactionConfetti, resetAllConfetti } from './confetti'
import { createTimeline } from './timeline'
import { useClickBurst } from './useClickBurst'

/**
 * Gives the same answer to whatever query is asked; the empty listener methods let code subscribe
 * to changes.
 */
const preferLessMotion = (isPreferred: boolean) =>
  vi.stubGlobal('matchMedia', () => ({
    matches: isPreferred,
    addEventListener() {},
    removeEventListener() {},
  }))

/**
 * `vi.mock` is lifted above the imports, so the object its factory returns has to be lifted as
 * well.
 */
const painter = vi.hoisted(() => ({ burst: vi.fn(), reset: vi.fn(), resize: vi.fn() }))
vi.mock('./confetti/confettiPainter', () => ({ createConfettiPainter: () => painter }))

// Undoes the preference that a previous test may have switched on.
beforeEach(() => preferLessMotion(false))
afterEach(cleanup)

describe('reaction confetti', () => {
  it('does nothing before its first burst and under reduced motion', () => {
    resetAllConfetti()
    preferLessMotion(true)
    fireReactionConfetti({ x: 0, y: 0 })
    expect(painter.reset).not.toHaveBeenCalled()
    expect(document.querySelector('canvas')).toBeNull()
  })

  it('starts inside the window, and in the page where no worker can draw', () => {
    // This point lies beyond the right and top edges, so its shares are held at 1 and 0.
    fireReactionConfetti({ x: window.innerWidth + 500, y: -20 })
    fireReactionConfetti({ x: window.innerWidth / 2, y: window.innerHeight })
    const origins = painter.burst.mock.calls.map(([burst]) => burst.origin)
    expect(origins).toEqual([
      { x: 1, y: 0 },
      { x: 0.5, y: 1 },
    ])
    expect(document.querySelectorAll('canvas[data-halvo-confetti="reaction"]')).toHaveLength(1)
  })
})

describe('useClickBurst', () => {
  const Page = () => {
    const { particles, handleClick } = useClickBurst()
    return (
      // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-noninteractive-element-interactions -- decoration
      <main onClick={handleClick} data-testid="page" data-count={particles.length}>
        <button type="button">
          <b>Go</b>
        </button>
      </main>
    )
  }
  const count = () => Number(screen.getByTestId('page').dataset['count'])

  it('throws 3 to 7 from the background, none from a control, and stops when the air is full', () => {
    render(<Page />)
    // The click lands on the `b` inside the button, so the control is found only by climbing to
    // its ancestors.
    fireEvent.click(screen.getByText('Go'))
    expect(count()).toBe(0)
    fireEvent.click(screen.getByTestId('page'))
    expect(count()).toBeGreaterThanOrEqual(3)
    expect(count()).toBeLessThanOrEqual(7)
    // Nothing removes particles here, so they pile up. A click with exactly 50 in the air still
    // throws up to 7, hence the limit of 57.
    for (let click = 0; click < 40; click += 1) fireEvent.click(screen.getByTestId('page'))
    expect(count()).toBeLessThanOrEqual(57)
  })

  it('throws nothing for people who prefer less motion', () => {
    preferLessMotion(true)
    render(<Page />)
    fireEvent.click(screen.getByTestId('page'))
    expect(count()).toBe(0)
  })
})

describe('createTimeline', () => {
  const animate = vi.fn((_frames: Keyframe[], _timing: KeyframeAnimationOptions) => ({
    finish() {},
    cancel() {},
  }))
  const element = () => Object.assign(document.createElement('p'), { animate })

  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  it('plays steps at their times and is done with the last', async () => {
    animate.mockClear()
    const onDone = vi.fn()
    const onCall = vi.fn()
    // The delays are 0.2, 0.3 and 0.4 seconds, so the last target ends at 0.4 + 0.5 = 0.9. The two
    // advances stop at 890 and 910 ms, on either side of it.
    createTimeline({ onDone })
      .from([element(), element(), element()], { opacity: 0 }, { at: 0.2, duration: 0.5, stagger: 0.1 })
      .call(onCall, 0.3)
    // The end timer is set in a microtask once all steps are added; the async advance lets that
    // run.
    await act(() => vi.advanceTimersByTimeAsync(890))
    expect(animate.mock.calls.map(([, { delay }]) => Math.round(Number(delay)))).toEqual([200, 300, 400])
    expect(onCall).toHaveBeenCalledOnce()
    expect(onDone).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(20)
    expect(onDone).toHaveBeenCalledOnce()
  })

  it('reports its end once when it is jumped to, and never when it is cancelled', async () => {
    const finished = vi.fn()
    const cancelled = vi.fn()
    const onCall = vi.fn()
    const timeline = createTimeline({ onDone: finished })
      .from(element(), { opacity: 0 }, { duration: 1 })
      .call(onCall, 0.5)
    // Finishing in the same turn clears the pending call and keeps the end timer from being set;
    // the second call returns early because the timeline is over.
    timeline.finish()
    timeline.finish()
    createTimeline({ onDone: cancelled }).from(element(), { opacity: 0 }, { duration: 1 }).cancel()
    // Goes well past the call at 0.5 and the end at 1 second, so a timer left behind would show.
    await vi.advanceTimersByTimeAsync(2_000)
    expect(finished).toHaveBeenCalledOnce()
    expect(onCall).not.toHaveBeenCalled()
    expect(cancelled).not.toHaveBeenCalled()
  })
})
