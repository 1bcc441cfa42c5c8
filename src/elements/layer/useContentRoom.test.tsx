/*
 * Checks which content steps aside when something newer takes the stage, and which level or style
 * the rest gets. The hook reads three sources: the elements passed in, a screen share from the
 * meeting context and the whiteboard's start from contentRoom. Each test sets one of these up,
 * renders the hook and asks the returned function for a style by kind.
 */
import { renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { StageElement } from '@protocol/room/records'
import { createLive } from '@/lib/live/Live'
import { DISCONNECTED } from '@/realtime/room/client/MeetingStateValue'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { contentRoom } from '@/stage/contentRoom'
import { useContentRoom } from './useContentRoom'

// With slides shown at 10, a share from 20 hides them and one from 5 does not. A share of sound
// alone counts as time 0, and a video is not among the kinds that give way at all.
it.each([
  ['presentation', { isSharing: true, startedAt: 20 }, 'none'],
  ['presentation', { isSharing: true, startedAt: 5 }, undefined],
  ['presentation', { isSharing: true, startedAt: 20, audioOnly: true }, undefined],
  ['presentation', { isSharing: false, startedAt: null }, undefined],
  ['video', { isSharing: true, startedAt: 20 }, undefined],
])('lets a %s that is on stage since 10 give way to the share %o: %s', (type, share, display) => {
  // Only the share fields are replaced, so the hook still finds a complete meeting state.
  const held = DISCONNECTED.get()
  const room = createLive({ ...held, screenShareState: { ...held.screenShareState, ...share } })
  const elements: StageElement[] = [{ id: 'shown', type, data: {}, _shownAt: 10 }]
  const { result, unmount } = renderHook(() => useContentRoom(elements, 0), {
    wrapper: ({ children }) => <MeetingStateContext value={room}>{children}</MeetingStateContext>,
  })
  expect(result.current(type)?.display).toBe(display)
  unmount()
})

it.each([
  ['later', 20, 'none'],
  ['earlier', 5, undefined],
])(
  'lets slides that are on stage since 10 give way to a whiteboard that was opened %s',
  (_, boardSince, display) => {
    // No meeting context is needed here: the board's time travels through contentRoom, which must
    // be reset for later tests.
    const slides: StageElement = { id: 'shown', type: 'presentation', data: {}, _shownAt: 10 }
    contentRoom.patch({ boardSince })
    const { result, unmount } = renderHook(() => useContentRoom([slides], 0))
    expect(result.current('presentation')?.display).toBe(display)
    unmount()
    contentRoom.patch({ boardSince: null })
  },
)

// The picture's own time, 20, is among the times it is compared with, so only a strictly later one
// hides it. With slides from 30 it goes; with a video from 10 it stays and gets level 37, above
// that video.
it.each([
  ['hides a web page', 'web_overlay', 10, 'none'],
  ['covers a video, whose sound may go on', 'video', 10, undefined],
  ['gives way to later slides itself', 'presentation', 30, undefined],
])('a picture that is on stage since 20 %s', (_, type, _shownAt, display) => {
  const elements = [
    { id: 'other', type, data: {}, _shownAt },
    { id: 'picture', type: 'image', data: {}, _shownAt: 20 },
  ]
  const { result, unmount } = renderHook(() => useContentRoom(elements, 0))
  expect(result.current(type)?.display).toBe(display)
  expect(result.current('image')?.display).toBe(_shownAt > 20 ? 'none' : undefined)
  expect(result.current('image')?.zIndex).toBe(type === 'video' ? 37 : undefined)
  unmount()
})

it.each([
  ['video', { display_mode: 'pip' }],
  ['video', { display_mode: 'background' }],
  ['web_overlay', { placement: { position: 'side_right' } }],
])('shows slides together with a %s that leaves room: %o', (type, data) => {
  // The small element comes once before the slides and once after them, since neither order may
  // hide anything. isWanted is read before unmounting, because the cleanup sets it to false.
  for (const _shownAt of [10, 30]) {
    const elements: StageElement[] = [
      { id: 'slides', type: 'presentation', data: {}, _shownAt: 20 },
      { id: 'small', type, data, _shownAt },
    ]
    const { result, unmount } = renderHook(() => useContentRoom(elements, 0))
    expect([contentRoom.get().isWanted, result.current('presentation'), result.current(type)]).toEqual([
      true,
      {},
      {},
    ])
    unmount()
  }
})
