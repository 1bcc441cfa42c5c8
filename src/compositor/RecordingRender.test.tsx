/*
 * Drives the compositor as its renderer does: `open` puts a virtual clock on the window, renders
 * the page and returns the control that the page leaves at `__rr`. Most tests then load a
 * timeline, seek to moments in it, and check the drawn page or the control's answers. The last one
 * leaves the page out and aligns a `SteppedVideo` on a video element with scripted properties.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RecorderControl } from './control/RecorderControl'
import { SteppedVideo } from './control/SteppedVideo'
import type { VirtualClock } from './control/VirtualClock'
import RecordingRender from './RecordingRender'
import { buildTimelineIndex, timelineStateAt, type RecordingTimeline } from './timeline/timelineIndex'

// Draws the effect as its bare id, which the tests find by the role `status` that `<output>` has.
vi.mock('@/stage/overlays/effects/ReactionEffectLayer', () => ({
  ReactionEffectLayer: ({ activeEffect }: { activeEffect: string }) => <output>{activeEffect}</output>,
}))

beforeEach(() => {
  // Seeks change the page outside `act`, and with this flag off React doesn't expect them to be
  // wrapped in it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  Object.defineProperty(document, 'fonts', {
    configurable: true,
    value: Object.assign([], { status: 'loaded' }),
  })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

function open(clock: VirtualClock = {}) {
  vi.stubGlobal('__vclock', { hasPendingAnimationFrames: () => false, ...clock })
  render(<RecordingRender />)
  // The page sets `__rr` in an effect, and `render` has run the effects by the time it returns.
  return (window as unknown as { __rr: RecorderControl }).__rr
}

const timeline = (...events: RecordingTimeline['events']) => ({ events, duration: 60 })
const burst = (at: number) => ({ at, type: 'effect', data: { effectId: 'hearts' } })

it('refuses to seek before a load', async () => {
  await expect(open().seek(0)).rejects.toThrow('load() first')
})

it('shows a burst once, skips one that follows too soon, and starts afresh with a second load', async () => {
  const control = open()
  const bursts = timeline(burst(1), burst(1.3), burst(1.7))
  const shown = []
  await control.load(bursts)
  for (const t of [1, 1.3, 1.7, 0, 1])
    shown.push(await control.seek(t).then(() => screen.getByRole('status').textContent))
  // The burst at 1.3 follows the first by 0.3 s and is skipped, while the one at 1.7 is shown.
  // Going back to 0 and 1 doesn't bring the first one back; only the second load does.
  expect(shown).toEqual(['hearts__0', 'hearts__0', 'hearts__2', 'hearts__2', 'hearts__2'])
  await control.load(bursts)
  await control.seek(1)
  expect(screen.getByRole('status').textContent).toBe('hearts__0')
})

it('holds a picture until the next change or anchor, and briefly after a change or with a timer', async () => {
  const setEpoch = vi.fn<(epoch: number) => void>()
  const control = open({ setEpoch })
  const timer = { at: 30, type: 'elements', data: [{ id: 't', type: 'timer', data: {} }] }
  const clockAnchors = [
    { at: 20, epoch: 5000 },
    { at: 10, epoch: 0 },
  ]
  await control.load({ ...timeline(timer, { ...timer, at: 40, data: [] }), clockAnchors })
  const holds = []
  for (const t of [0, 1, 21, 30, 31, 40, 41]) holds.push((await control.seek(t)).hold)
  // From 1 the picture holds 19 s until the anchor at 20, from 21 it holds 9 s until the timer
  // appears at 30, and from 41 it holds for the rest of the 60 s. At 31 the timer limits it to a
  // quarter second.
  expect(holds).toEqual([1 / 30, 19, 9, 1 / 30, 0.25, 1 / 30, 19])
  // The anchor at 10 leaves no trace: its epoch isn't set and it is no stop.
  expect([setEpoch.mock.calls, control.stopsBefore(40)]).toEqual([[[5000]], [20, 30]])
})

it('fast-forwards through busy timers in quarter seconds', async () => {
  const times = [0]
  const now = () => times.at(-1)!
  // A timeout is due 100 ms ahead at every moment. Going from one to the next would take nine
  // steps to 900 ms; the expected four are 250 ms long, with the last cut short.
  const control = open({ now, advanceTo: (ms) => times.push(ms), nextTimeoutAt: () => now() + 100 })
  await control.load(timeline())
  await control.fastForward([0.9])
  expect(times).toEqual([0, 250, 500, 750, 900])
})

it('scales a layout, marks no muted speaker and counts who has no region', async () => {
  const control = open()
  const regions = [
    { kind: 'camera', uid: 1, x: 300, y: 0, w: 960, h: 540 },
    { kind: 'screen', uid: 2, w: 90, h: 90 },
  ]
  await control.load(
    timeline(
      { at: 0, type: 'layout', data: { regions, note: { w: 900, h: 90 } } },
      { at: 0, type: 'roster', data: { 1: { name: 'Hana', micMuted: true }, 2: {}, 3: {} } },
      { at: 0, type: 'speaker', data: { uid: 1 } },
    ),
  )
  await control.seek(0)
  // Scaled by two thirds: 300 becomes 200 and 960 becomes 640.
  expect(screen.getByRole('group').style).toMatchObject({ left: '200px', width: '640px' })
  // Only 1 has a camera region, so 2, with just a screen, and 3 make up the count.
  expect([screen.queryByText('Speaking'), screen.getByText(/off screen/).textContent]).toEqual([
    null,
    '2 more off screen',
  ])
})

it('shows the last good picture of a video that breaks, until the next command mends it', async () => {
  const element = document.createElement('video')
  // The element's getters read this object, so writing to it changes the state of the video.
  const media = {
    error: null as object | null,
    duration: 10,
    readyState: 4,
    videoWidth: 320,
    seeking: false,
    currentTime: 0,
  }
  for (const name of Object.keys(media) as (keyof typeof media)[])
    Object.defineProperty(element, name, { get: () => media[name] })
  element.load = () => void (media.error = null)
  const box = document.createElement('div')
  box.append(element)
  const index = buildTimelineIndex([
    { at: 0, type: 'elements', data: [{ id: 'v', type: 'video', data: { playback: { autoplay: false } } }] },
  ])
  const entry = timelineStateAt(index, 0).videos.get('v')!
  const video = new SteppedVideo(element)
  const isCoveredAt = (at: number) =>
    video.align({ ...entry, at }, at).then(() => box.querySelector('canvas') !== null)
  expect(await isCoveredAt(0)).toBe(false)
  media.error = {}
  // The repeated command at 0 leaves the canvas over the broken video. The one at 5 counts as new:
  // the error is cleared by `load()`, and the cover goes.
  expect([await isCoveredAt(0), await isCoveredAt(0), await isCoveredAt(5)]).toEqual([true, true, false])
})
