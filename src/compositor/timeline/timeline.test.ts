/*
 * Checks the timeline index and the video positions derived from it, going through the public
 * functions: events are indexed, the state at a time is looked up, and a video's entry is carried
 * forward to that time.
 */
import { expect, it } from 'vitest'
import { buildTimelineIndex, timelineStateAt } from './timelineIndex'
import { videoRuntimeAt } from './videoRuntime'

const on = (at: number, ...data: object[]) => ({ at, type: 'elements', data })
const video = (data: object) => ({
  id: 'v',
  type: 'video',
  data: { file_url: 'https://files.example.com/a.mp4', ...data },
})

/**
 * The video must be on stage at the time asked for, as a missing entry is not handled.
 */
function videoAt(events: ReturnType<typeof on>[], t: number, duration?: number) {
  const { currentTime, isPlaying } = videoRuntimeAt(
    timelineStateAt(buildTimelineIndex(events), t).videos.get('v')!,
    t,
    duration,
  )
  return [currentTime, isPlaying]
}

it('keeps only what changes the picture, and of two events at one time the later', () => {
  const timer = { id: 't', type: 'timer', data: {} }
  const index = buildTimelineIndex([
    { at: 9, type: 'speaker', data: { uid: 1 } },
    { at: 9, type: 'speaker', data: { uid: 2 } },
    on(1, timer),
    on(2, timer, { id: 'a', type: 'audio', data: {} }),
    { at: 3, type: 'reaction', data: { emoji: '🥦' } },
    { at: 4, type: 'effect', data: { effectId: 'constructor' } },
    { at: 5, type: 'reaction', data: { emoji: '❤️' } },
    { at: 6, type: 'chat' },
  ])
  // The list at 2 s differs only by a sound, so it equals the one at 1 s and adds no change. The
  // events at 3 and 4 s map to no effect, and the type at 6 s has no track.
  expect([index.changeTimes, index.bursts]).toEqual([[1, 5, 9], [{ at: 5, effectId: 'hearts' }]])
  expect([8.9, 9].map((t) => timelineStateAt(index, t).frame.speakerUid)).toEqual([null, '2'])
})

it.each([
  [{ playback: { start_at: 5, end_at: 10, loop: true } }, [7, true]],
  [{ playback: { start_at: 5, end_at: 10 } }, [10, false]],
  [{ playback: { start_at: 5, autoplay: false } }, [5, false]],
  [{ _videoRuntime: { currentTime: 2, isPlaying: true } }, [11, false]],
  [
    {
      display_mode: 'background',
      file_url: 'https://vimeo.com/123456',
      playback: { end_at: 4, autoplay: false },
    },
    [1, true],
  ],
])('a video of 11 s with %j is after 12 s at %j', (data, expected) => {
  // The looped trim reaches 5 + 12 = 17, and 5 + (17 - 5) % 5 gives 7. The embedded background
  // ignores both its trim and autoplay, and 12 % 11 gives 1.
  expect(videoAt([on(0, video(data))], 12, 11)).toEqual(expected)
})

it('a video runs on while other elements change, and starts afresh when it returns or gets another file', () => {
  const events = [
    on(0, video({})),
    on(4, video({}), { id: 't', type: 'timer', data: {} }),
    on(8),
    on(10, video({})),
  ]
  events.push(on(20, video({ file_url: 'https://files.example.com/b.mp4' })))
  // The empty list at 8 s breaks the run, so the return at 10 s counts from zero: 13 - 10 = 3. The
  // new file at 20 s gives 21 - 20 = 1.
  expect([6, 13, 21].map((t) => videoAt(events, t)[0])).toEqual([6, 3, 1])
})
