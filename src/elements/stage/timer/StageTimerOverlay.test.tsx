/*
 * Draws the timer overlay in a small room with a fake clock and checks the digits and the calls
 * that reach the stage actions. What the overlay writes through setRuntime is merged back into its
 * data, so a start, a reset or a new round shapes the next drawing. The clock begins at 1000
 * seconds, and stored start times and target dates are counted from there.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { StageView } from '@/elements/layer/ElementStage'
import StageTimerOverlay from './StageTimerOverlay'

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }))
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * The stored fields override the default length of 3 seconds. Only a host gets setRuntime and
 * takeOff, so an attendee's overlay can report the end but change nothing.
 */
function showTimer(view: StageView, stored: object) {
  const told = { reportEnd: vi.fn<() => void>(), takeOff: vi.fn(), run: vi.fn(), comeBack: () => {} }
  function Room() {
    const [isPlaybackAuthority, playForRoom] = useState(false)
    told.comeBack = () => act(() => playForRoom(true))
    const [data, setData] = useState({ durationSeconds: 3, ...stored })
    const setRuntime = (_: unknown, slots: object) => {
      told.run(slots)
      setData((held) => ({ ...held, ...slots }))
    }
    const actions = view === 'host' ? { ...told, setRuntime } : { reportEnd: told.reportEnd }
    return (
      <StageTimerOverlay
        element={{ id: 't', type: 'timer', data }}
        isStaged={false}
        stage={{ view, isPlaybackAuthority, actions }}
      />
    )
  }
  render(<Room />)
  return told
}

const shown = () => screen.queryByRole('timer')?.textContent
const press = (name: string) => act(() => screen.getByRole('button', { name }).click())
/**
 * Each 100 ms step has its own act, so that React runs the effects in between and they can set the
 * next timeout. One long step would fire the first tick and leave the rest of the chain unset.
 */
function pass(ms: number) {
  for (let passed = 0; passed < ms; passed += 100) act(() => void vi.advanceTimersByTime(100))
}

it('starts by itself, tells its end once, and then leaves the stage', () => {
  const { reportEnd, takeOff } = showTimer('host', {})
  pass(1500)
  expect(shown()).toBe('00:01')
  pass(2000)
  expect([shown(), reportEnd.mock.calls.length, takeOff.mock.calls.length]).toEqual(['00:00', 1, 0])
  pass(2000)
  expect([shown(), reportEnd.mock.calls.length]).toEqual([undefined, 1])
  // The room checks this, for this page may have missed a new start.
  expect(takeOff.mock.calls).toEqual([[expect.anything(), { isOver: true }]])
})

it('is taken off once more by a page that was cut off at the end', () => {
  const { takeOff, comeBack } = showTimer('host', {})
  pass(6000)
  comeBack()
  expect(takeOff).toHaveBeenCalledTimes(2)
})

// After "Start" the rounds end at 3 and 6 seconds. At 6.5 seconds the third round has 2.5 left,
// shown as 00:02.
it('waits for "Start" after a reset, and ends once for each round of a loop', () => {
  const { reportEnd } = showTimer('host', { loopOnZero: true })
  pass(1000)
  press('Reset')
  pass(5000)
  expect(shown()).toBe('00:03')
  press('Start')
  pass(6500)
  expect([shown(), reportEnd.mock.calls.length]).toEqual(['00:02', 2])
})

// A start at 900 with 3 seconds to run was over at 903, long before this page opens at 1000.
it('somebody who comes after the end hears of it, and gets no controls', () => {
  const { reportEnd } = showTimer('attendee', {
    actionOnZero: 'stay',
    _timerRuntime: { status: 'running', serverStartTime: 900 },
  })
  pass(3000)
  expect([shown(), reportEnd.mock.calls.length, screen.queryByRole('button')]).toEqual(['00:00', 1, null])
})

// 1060 is 60 seconds away at first, and 57.5 after the wait.
it('counts down to a date before anybody has started it', () => {
  showTimer('attendee', { timer_type: 'countdown_datetime', targetTimestamp: 1060 })
  pass(2500)
  expect(shown()).toBe('00:57')
})

it('moves on stage only, and starts or pauses nothing with that', () => {
  const { run } = showTimer('host', { position: 'center' })
  fireEvent.keyDown(screen.getByRole('button', { name: 'Position' }), { key: 'Enter' })
  fireEvent.click(screen.getByRole('menuitem', { name: 'Top Left' }))
  // The automatic start has called run before, so only the last call counts. It must hold no
  // runtime.
  expect(run.mock.lastCall).toEqual([{ _timerPosition: 'top_left' }])
})
