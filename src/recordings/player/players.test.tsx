/*
 * Tests both players and the core without playing real media. A test puts the wanted state on the
 * video element and fires the matching event by hand, so the order of events in it stands for what
 * a browser would report. Most cases follow an expired address: an error, a fresh address, loaded
 * metadata, and the return to the old position.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeApi, fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { MediaCore } from './MediaCore'
import { RecordingVideoPlayer } from './RecordingVideoPlayer'
import { VideoPlayer } from './VideoPlayer'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * Two of these differ only in the signature and so count as the same file.
 */
const signed = (signature: string) => `https://files.example.com/a.webm?v=1&X-Amz-Signature=${signature}`
const video = () => document.querySelector('video') as HTMLVideoElement

/** Gives the video element a state, and lets it say so. */
async function happens(event: string, state: object = {}) {
  // Properties such as paused, duration and error have no setter, so they are defined on the
  // element itself. They are configurable so that a later event can define them again, and
  // writable so that a seek can still set currentTime.
  for (const [name, value] of Object.entries(state))
    Object.defineProperty(video(), name, { value, configurable: true, writable: true })
  // The awaited act also lets the promises behind a refresh settle before the test goes on.
  await act(async () => void fireEvent(video(), new Event(event)))
}
/**
 * The error handler ignores an event while video.error is empty, so the event alone would do
 * nothing.
 */
const breaks = () => happens('error', { error: { code: 2 } })

function showPlayer(fresh: () => string) {
  const owner = {
    onSourceExpired: vi.fn<() => Promise<string>>(async () => fresh()),
    onPlaybackError: vi.fn<(failure: object) => void>(),
  }
  const { rerender } = render(<VideoPlayer src={signed('first')} {...owner} />)
  return { ...owner, pass: (src: string) => rerender(<VideoPlayer src={src} {...owner} />) }
}

test('a newer signature loads nothing; after an error the video goes on from a fresh one, again and again', async () => {
  let count = 0
  const { pass, onPlaybackError } = showPlayer(() => signed(`fresh${(count += 1)}`))
  pass(signed('polled'))
  expect(video().src).toBe(signed('first'))
  // At 30 the error fetches "fresh1". The next timeupdate, at 40, is more than 1 second further
  // on, which allows the second error to fetch "fresh2".
  for (const position of [30, 40]) {
    await happens('timeupdate', { currentTime: position, paused: false })
    await breaks()
    // A new load begins at 0, so only a seek can bring the position back.
    await happens('loadedmetadata', { currentTime: 0, duration: 60 })
    expect(video().currentTime).toBe(position)
  }
  expect(video().src).toBe(signed('fresh2'))
  expect(onPlaybackError).not.toHaveBeenCalled()
})

test.each([
  ['a second error', signed('fresh'), 2],
  ['an empty answer', '', 1],
])('%s is the failure, and nothing more is asked for', async (_, fresh, errors) => {
  // A fresh address is followed by a second error with no progress in between, so no other is
  // asked for. An empty one fails at the first error.
  const { onSourceExpired, onPlaybackError } = showPlayer(() => fresh)
  await happens('timeupdate', { currentTime: 12 })
  for (let count = 0; count < errors; count += 1) await breaks()
  screen.getByText("Can't play this video")
  expect(onSourceExpired).toHaveBeenCalledTimes(1)
  expect(onPlaybackError.mock.calls).toEqual([[{ code: 2, stoppedAt: 12 }]])
})

test('unmuting from no volume brings the last one back, and skips stay inside the video', () => {
  const core = new MediaCore()
  const element = document.createElement('video')
  core.attach(element)
  core.state.patch({ duration: 12, position: 4 })
  core.setVolume(40)
  core.setVolume(0)
  expect(element.muted).toBe(true)
  core.toggleMute()
  expect([element.muted, element.volume]).toEqual([false, 0.4])
  // From 4, going back 10 stops at 0 and not at -6; then 10 follows, and the last skip stops at
  // the length of 12 instead of 20.
  expect([-10, 10, 10].map((seconds) => (core.skip(seconds), element.currentTime))).toEqual([0, 10, 12])
})

test('the dialog of a clip without a file offers only its own download, and closing', async () => {
  const sent = fakeApiAnswer(refusal(404))
  render(
    <RecordingVideoPlayer isOpen kind="clip" recording={{ id: 'c1', title: 'Teaser' }} onClose={() => {}} />,
  )
  screen.getByRole('dialog', { name: 'Teaser' })
  screen.getByText('Video unavailable')
  // Without a source there is no video, which disables the whole control bar apart from the
  // dialog's own download button.
  const usable = screen.getAllByRole<HTMLButtonElement>('button').filter(({ disabled }) => !disabled)
  expect(usable.map(({ title, textContent }) => title || textContent)).toEqual([
    'Close video player',
    'Download',
  ])
  expect(document.activeElement).toBe(usable[0])
  await act(async () => void fireEvent.click(screen.getByText('Download')))
  expect(sent.map(({ path }) => path)).toEqual(['/recording/repurposed-clip/c1/download-token'])
})

test.each([
  ['clip', '/entities/repurposed-clip/', (clip: object) => clip],
  ['recording', '/recording/', (recording: object) => ({ recording })],
] as const)('the dialog of a %s plays on after hours, with a new address', async (kind, path, answer) => {
  const id = 'c'.repeat(24)
  fakeApi({ [`GET ${path}${id}`]: () => answer({ id, fileUrl: signed('second') }) })
  render(
    <RecordingVideoPlayer
      isOpen
      kind={kind}
      recording={{ id, fileUrl: signed('first') }}
      onClose={() => {}}
    />,
  )
  await happens('timeupdate', { currentTime: 30, paused: false })
  await breaks()
  // The address arrives only after the faked request, which may outlast the act around the error.
  await vi.waitUntil(() => video().src === signed('second'))
  await happens('loadedmetadata', { currentTime: 0, duration: 60 })
  expect(video().currentTime).toBe(30)
})
