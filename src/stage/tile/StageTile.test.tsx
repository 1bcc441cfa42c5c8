import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { PlayableVideo } from '../players/NativeVideoHost'
import { normalizeBrandKit } from '../rules/branding/brandKit'
import { brandKitToLiveBranding, readLiveBranding } from '../rules/branding/liveBranding'
import { HostLowerThird } from './HostLowerThird'
import { ParticipantNameTag } from './ParticipantNameTag'
import { StageErrorBoundary } from './StageErrorBoundary'
import { brandVariables } from './StageSurroundings'
import { StageTile } from './StageTile'

// Puts the real clock back even after a failed test, so that the next one does not wait on a clock
// that stands still.
afterEach(() => void vi.useRealTimers())

it('sends a clean new name, and keeps the editor open when it is refused', async () => {
  // The first call is refused. Later calls return undefined, which the editor takes as accepted.
  const onRename = vi.fn().mockResolvedValueOnce({ ok: false, error: 'That name is taken.' })
  const ada = { id: '1', name: 'Ada' }
  const { rerender } = render(<ParticipantNameTag participant={ada} onRename={onRename} />)
  fireEvent.click(screen.getByRole('button', { name: 'Rename Ada' }))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: '  Ada   Cruz ' } })
  fireEvent.submit(screen.getByRole('textbox'))
  await screen.findByText('That name is taken.')
  expect(onRename).toHaveBeenCalledWith('Ada Cruz')
  // The draft is still in the input, so submitting again is enough. The participant passed in has
  // not changed, which is why the button is called 'Rename Ada' once more.
  fireEvent.submit(screen.getByRole('textbox'))
  expect(await screen.findByRole('button', { name: 'Rename Ada' })).toBe(document.activeElement)

  // A small tile has no button. When the button returns, it must not take the focus.
  ;(document.activeElement as HTMLElement).blur()
  // Taking onRename away removes the button, and giving it back mounts a new one. The wish to
  // return the focus was used up when the editor closed.
  rerender(<ParticipantNameTag participant={ada} />)
  rerender(<ParticipantNameTag participant={ada} onRename={onRename} />)
  expect(document.activeElement).toBe(document.body)
})

it('covers a picture that does not come, keeps trying to play it, and stops it at the end', () => {
  vi.useFakeTimers()
  // Changed in the middle of the test: an ended capture is not worth playing, a live one is.
  const capture = { readyState: 'ended' }
  const [play, stop] = [vi.fn(), vi.fn()]
  const videoTrack = { getMediaStreamTrack: () => capture, play, stop } as unknown as PlayableVideo
  const { unmount } = render(<StageTile tile={{ id: '1', name: 'Ada', videoTrack }} density="normal" />)
  act(() => void vi.advanceTimersByTime(3000))
  capture.readyState = 'live'
  act(() => void vi.advanceTimersByTime(4000))
  // Exactly one call shows both that nothing was played while the capture was ended and that the
  // tile kept looking until it was live. This play adds no video element, so the cover remains.
  expect(play).toHaveBeenCalledOnce()
  expect(screen.queryByText('Loading video')).not.toBeNull()
  unmount()
  expect(stop).toHaveBeenCalledOnce()
})

it.each([
  ['no frame yet', 0, true],
  ['a frame that stands still', 2, false],
])('a video that has not started, with %s', async (_what, readyState, isCovered) => {
  vi.useFakeTimers()
  const play = (place: HTMLElement) => {
    // Playing again must not add a second video to the same place.
    if (place.firstChild) return
    const video = document.createElement('video')
    // Both rows have a paused video with a width; they differ in readyState alone, where 2 means
    // that the current frame is there. That frame is enough to lift the cover.
    const state = { readyState, videoWidth: 320, paused: true }
    // Defined on the element itself, because these properties are read-only and cannot be
    // assigned.
    for (const [name, value] of Object.entries(state)) Object.defineProperty(video, name, { value })
    place.append(video)
  }
  const capture = { readyState: 'live' }
  const videoTrack = {
    getMediaStreamTrack: () => capture,
    play,
    stop: vi.fn(),
  } as unknown as PlayableVideo
  const { container } = render(<StageTile tile={{ id: '1', name: 'Ada', videoTrack }} density="normal" />)
  // Goes second by second, and waits for promises and state updates to settle before the next
  // step.
  for (let second = 0; second < 5; second += 1) await act(() => vi.advanceTimersByTimeAsync(1000))
  expect(container.querySelector('[data-tile-loading-cover]') !== null).toBe(isCovered)
})

it('recovers from each failure by itself, however many a long session brings', () => {
  vi.useFakeTimers()
  // React writes caught render errors to the console, which would bury the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let isBroken = true
  const Stage = () => {
    if (isBroken) throw new Error('glitch')
    return 'the stage'
  }
  const stage = () => (
    <StageErrorBoundary>
      <Stage />
    </StageErrorBoundary>
  )
  const { rerender } = render(stage())
  // In each round the try after 2 seconds fails again and the one after 5 seconds works, which
  // uses up both waits. The next failure comes 65 seconds after the last one, more than the 60
  // that make it new, so the count starts over. Without that, the second round would get no try at
  // all.
  for (let failure = 0; failure < 3; failure += 1) {
    act(() => void vi.advanceTimersByTime(2000))
    expect(screen.queryByText('Reconnecting the stage…')).not.toBeNull()
    isBroken = false
    act(() => void vi.advanceTimersByTime(5000))
    expect(screen.queryByText('the stage')).not.toBeNull()
    act(() => void vi.advanceTimersByTime(60_000))
    isBroken = true
    rerender(stage())
  }
})

// An empty kit sets no variables, because its plate equals the default. The minimal style makes
// the plate transparent.
it.each([
  [{}, undefined, undefined],
  [{ background_color: '#aa0000', font_size: 'large' }, 'linear-gradient(#aa0000 0 0)', '1.2em'],
  [{ style: 'minimal' }, 'linear-gradient(transparent 0 0)', undefined],
])('name tags with %j in the brand kit', (name_tag, plate, size) => {
  // Takes the kit through the same conversions one after another, so a field lost on the way would
  // show here.
  const kit = normalizeBrandKit({ overlay_defaults: { name_tag } })
  expect(brandVariables(readLiveBranding(brandKitToLiveBranding(kit)))).toMatchObject({
    '--hv-name-tag-bg': plate,
    '--hv-name-tag-size': size,
  })
})

// The shape is 'bubble' in all three rows, but it is written out only if a background or a border
// gives it an edge.
it.each([
  [false, false, undefined],
  [true, false, 'bubble'],
  [false, true, 'bubble'],
])(
  'a lower third with a background (%s) or a border (%s) keeps its words off the edge: %s',
  (lowerThirdBackground, lowerThirdBorder, shape) => {
    const branding = {
      lowerThirdName: 'Ada',
      lowerThirdShape: 'bubble',
      lowerThirdBackground,
      lowerThirdBorder,
    }
    const { container } = render(<HostLowerThird branding={branding} />)
    expect(container.querySelector<HTMLElement>('.hv-lower-third')?.dataset.shape).toBe(shape)
  },
)
