import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { registerFrameWatch, waitForShownFrames } from './frameShownMonitor'

// Frames arrive every 100 ms of fake time, and a test makes them black through the data-black
// attribute.
vi.mock('./videoFrames', () => ({
  showsTrack: () => true,
  hasVisiblePicture: (video: HTMLVideoElement) => !video.dataset.black,
  onEachFrame(_: HTMLVideoElement, onFrame: () => void, signal: AbortSignal) {
    const timer = setInterval(onFrame, 100)
    signal.addEventListener('abort', () => clearInterval(timer))
  },
}))

/** A playing camera in the window, or under something else. */
function showCamera({ isCovered = false } = {}) {
  const video = document.createElement('video')
  // Size, visibility and the element at a point are set by hand, since the test has no real layout
  // to measure.
  video.getBoundingClientRect = () => new DOMRect(0, 0, 160, 90)
  video.checkVisibility = () => true
  document.elementFromPoint = () => (isCovered ? document.body : video)
  onTestFinished(registerFrameWatch(video))
  return video
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('waits through black frames, calls back once, and then watches no more', () => {
  const video = showCamera()
  video.dataset.black = 'yes'
  const onReady = vi.fn<() => void>()
  waitForShownFrames(onReady)
  vi.advanceTimersByTime(2_000)
  expect(onReady).not.toHaveBeenCalled()
  delete video.dataset.black
  vi.advanceTimersByTime(2_000)
  // Some twenty good frames have passed by now, yet only one call is allowed.
  expect(onReady).toHaveBeenCalledOnce()
  expect(vi.getTimerCount()).toBe(0)
})

it('gives up in silence on a camera that stays covered', () => {
  showCamera({ isCovered: true })
  const onReady = vi.fn<() => void>()
  waitForShownFrames(onReady)
  vi.advanceTimersByTime(20_000)
  expect(onReady).not.toHaveBeenCalled()
  expect(vi.getTimerCount()).toBe(0)
})
