/*
 * Tests how `SharedAudio` keeps one sound in step between a room and several pages. Each test
 * builds one or more copies on a fake media element, drives them by hand (data arrives, a position
 * is reached, time passes) and checks what was sent to the room and how the element ended up. No
 * real room takes part: a test passes reports on itself, in the order it wants to examine. Fake
 * timers make the throttling exact, and every copy is detached after its test.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { setNotificationSoundGate } from '@/lib/platform/notificationSoundGate'
import { chooseSpeaker, SYSTEM_DEFAULT_OUTPUT } from '@/realtime/local-media/devices/memory/speaker'
import { isMeetingSoundOff } from '@/stage/audio/meetingSound'
import { readAudio } from '../../records/media/audio'
import type { PlaybackRuntime } from '../../records/media/playback'
import { SharedAudio, type SharedAudioInputs } from './SharedAudio'

const detachments: (() => void)[] = []
beforeEach(() => void vi.useFakeTimers())
// `splice(0)` empties the list as it hands it over, so no copy is detached twice. The gate and the
// meeting sound are shared by all copies and would leak into the next test if left on.
afterEach(() => {
  for (const detach of detachments.splice(0)) detach()
  setNotificationSoundGate(false)
  isMeetingSoundOff.set(false)
  vi.useRealTimers()
})

/** A sound of 60 s, of which nothing is buffered until `arrives`. */
class FakeMedia extends EventTarget {
  paused = true
  muted = false
  currentTime = 0
  duration = 60
  /**
   * By the media standard 1 means that only metadata is there, and 4 that enough has come to play
   * through.
   */
  readyState = 1
  isRefusing = false
  sinkId = ''
  buffered = { length: 1, start: () => 0, end: () => 60 }
  /**
   * Rejects as browsers do when a page may not play without a gesture; the element then stays
   * paused and fires no event.
   */
  async play() {
    if (this.isRefusing) throw new DOMException('No gesture', 'NotAllowedError')
    this.paused = false
    this.dispatchEvent(new Event('play'))
  }
  pause() {
    this.paused = true
    this.dispatchEvent(new Event('pause'))
  }
  async setSinkId(id: string) {
    this.sinkId = id
  }
  arrives() {
    this.readyState = 4
    this.dispatchEvent(new Event('canplay'))
  }
  reaches(seconds: number) {
    this.currentTime = seconds
    this.dispatchEvent(new Event('timeupdate'))
  }
}

/**
 * Builds a copy with no runtime, and with no role unless `role` gives one, as for a guest. `sent`
 * gathers its reports in order, and `receives` plays the room's answer by swapping only the
 * runtime.
 */
function copyOf(role: Partial<SharedAudioInputs>, data: object = {}) {
  const sent: PlaybackRuntime[] = []
  const audio = readAudio({ file_url: 'https://a.example/tune.wav', ...data })
  const inputs = {
    audio,
    runtime: null,
    onPlaybackUpdate: (report: PlaybackRuntime) => void sent.push(report),
    ...role,
  }
  const [shared, media] = [new SharedAudio(inputs), new FakeMedia()]
  detachments.push(shared.attach(media as unknown as HTMLAudioElement))
  return {
    shared,
    media,
    inputs,
    sent,
    receives: (runtime: PlaybackRuntime) => shared.setInputs({ ...inputs, runtime }),
  }
}
const AUTHORITY = { isHost: true, isBroadcastAuthority: true }

// Until data arrives the element is paused at 0. A report from that moment would stop the sound
// for everyone and lose the place, so the first one must already carry 42 or 5.
it.each([
  ['a host who has reloaded', { runtime: { isPlaying: true, currentTime: 42 } }, {}, 42],
  ['a sound with a start offset', {}, { playback: { autoplay: true, start_at: 5 } }, 5],
])('tells the room of no pause while %s waits for data', (_, role, data, position) => {
  const { media, sent } = copyOf({ ...AUTHORITY, ...role }, data)
  media.reaches(media.currentTime)
  expect(sent).toEqual([])
  media.arrives()
  media.reaches(media.currentTime)
  expect(sent).toMatchObject([{ isPlaying: true, currentTime: position }])
})

// Positions 0 to 1.2 come 300 ms apart: 0 is reported, the next three fall within the second, and
// 1.2 comes at 1,200 ms. The seek to 30 goes out at once and starts a new second, so 30.9, only
// 900 ms later, stays unsent.
it('reports its position once a second, and a host’s press at once', () => {
  const { shared, media, sent } = copyOf(AUTHORITY, { playback: { autoplay: true } })
  media.arrives()
  for (const step of [0, 1, 2, 3, 4]) {
    media.reaches(step * 0.3)
    vi.advanceTimersByTime(300)
  }
  shared.seekTo(30)
  vi.advanceTimersByTime(900)
  media.reaches(30.9)
  expect(sent.map(({ currentTime }) => currentTime)).toEqual([0, 1.2, 30])
})

// The copy never hears back from the room here, so the seek and the mute must build on its own
// pause and not on the older runtime, which still says playing.
it('keeps a pause when another press follows before the room has answered', () => {
  const { shared, media, sent } = copyOf(AUTHORITY, { playback: { autoplay: true } })
  media.arrives()
  media.reaches(12)
  shared.pause()
  shared.seekTo(30)
  shared.toggleMute()
  expect(sent.slice(-2)).toMatchObject([
    { isPlaying: false, currentTime: 30 },
    { isPlaying: false, isMuted: true },
  ])
})

it('stays muted when a co-host’s press crosses a report of the host’s page', () => {
  const host = copyOf(AUTHORITY, { playback: { autoplay: true } })
  host.media.arrives()
  host.media.reaches(3)
  const [cohost, guest] = [copyOf({ isHost: true, runtime: host.sent[0] }), copyOf({ runtime: host.sent[0] })]
  cohost.shared.toggleMute()
  vi.advanceTimersByTime(1000)
  host.media.reaches(4)
  // The host's second report was made without knowledge of the mute and arrives after it. It must
  // not undo the mute on either page.
  for (const update of [...cohost.sent, ...host.sent.slice(1)])
    for (const copy of [cohost, guest]) copy.receives(update)
  expect([cohost.media.muted, guest.media.muted]).toEqual([true, true])
})

it('follows the room within half a second, and keeps its place when only the volume changes', () => {
  const { media, sent, receives } = copyOf({ runtime: { isPlaying: true, currentTime: 42, seq: 1 } })
  vi.advanceTimersByTime(5000)
  expect(media.paused).toBe(false)
  // 43 against 43.2 is within half a second, so the copy doesn't jump. Later 44 against 43.2 is
  // further off, but the room's position is the same as before and only the mute is new, so the
  // place is kept.
  media.reaches(43)
  receives({ isPlaying: true, currentTime: 43.2, seq: 2 })
  expect(media.currentTime).toBe(43)
  media.reaches(44)
  receives({ isPlaying: true, currentTime: 43.2, isMuted: true, seq: 3 })
  expect(media).toMatchObject({ currentTime: 44, muted: true })
  expect(sent).toEqual([])
})

it('is silent while this page’s meeting sound is off, and the room’s own mute stays as it is', () => {
  const { shared, media, sent, receives } = copyOf(AUTHORITY, { playback: { autoplay: true } })
  media.arrives()
  isMeetingSoundOff.set(true)
  // The element is muted but the view and the reports are not: one page's choice must not silence
  // the room.
  expect([media.muted, shared.view.get().isMuted]).toEqual([true, false])
  media.reaches(12)
  expect(sent.at(-1)).toMatchObject({ isMuted: false })
  receives({ isMuted: true, seq: 9 })
  isMeetingSoundOff.set(false)
  expect(media.muted).toBe(true)
})

it('confirms a co-host’s pause, which its own last report may have overtaken', () => {
  const { media, sent, receives } = copyOf(AUTHORITY, { playback: { autoplay: true } })
  media.arrives()
  media.reaches(12)
  receives({ isPlaying: false, currentTime: 12, seq: 1 })
  receives({ isPlaying: false, currentTime: 12, volume: 40, seq: 2 })
  // The match needs exactly two reports: the pause is confirmed once, and the later change of
  // volume brings no second confirmation.
  expect(sent).toMatchObject([{ isPlaying: true }, { isPlaying: false, currentTime: 12 }])
})

// At 20.2 s the first trim pauses and ends, and the second jumps back to 5. In the third the end
// lies before the start, so it is ignored and the sound plays on.
it.each([
  [{ start_at: 5, end_at: 20 }, { paused: true }, 1],
  [{ start_at: 5, end_at: 20, loop: true }, { paused: false, currentTime: 5 }, 0],
  [{ start_at: 20, end_at: 10, loop: true }, { paused: false, currentTime: 20.2 }, 0],
])('at 20 s of %o', (trim, after, ends) => {
  const onAudioEnd = vi.fn<() => void>()
  const { media } = copyOf({ onAudioEnd }, { playback: { autoplay: true, ...trim } })
  media.arrives()
  media.reaches(20.2)
  // A second event at the same place must not end the sound twice.
  media.reaches(media.currentTime)
  expect(media).toMatchObject(after)
  expect(onAudioEnd).toHaveBeenCalledTimes(ends)
})

// The end is reached while the page has no authority and no end callback. Once it gets both, it
// must still report that end, and only once.
it('ends once its page plays for the room again', () => {
  const onAudioEnd = vi.fn<() => void>()
  const { shared, media, inputs } = copyOf({ isHost: true }, { playback: { autoplay: true, end_at: 20 } })
  media.arrives()
  media.reaches(20.2)
  shared.setInputs({ ...inputs, ...AUTHORITY, onAudioEnd })
  vi.advanceTimersByTime(5_000)
  expect(onAudioEnd).toHaveBeenCalledOnce()
})

it('tells the room of a pause that was pressed while its host was cut off', () => {
  const { shared, media, sent, inputs } = copyOf({ isHost: true }, { playback: { autoplay: true } })
  media.arrives()
  media.reaches(12)
  shared.pause()
  // Empties the same array that the callback fills; a new array would miss the later reports.
  sent.length = 0
  shared.setInputs({ ...inputs, ...AUTHORITY })
  vi.advanceTimersByTime(5_000)
  expect(sent).toMatchObject([{ isPlaying: false, currentTime: 12 }])
})

it('starts at the next gesture after a refusal, and ducks only while it plays', async () => {
  const ducking: boolean[] = []
  const onDuckingChange = (isOn: boolean) => void ducking.push(isOn)
  const { shared, media, receives } = copyOf(
    { runtime: { isPlaying: true }, onDuckingChange },
    { playback: { ducking: true } },
  )
  media.isRefusing = true
  media.arrives()
  // Lets the rejected promise settle, since the refusal is known only after that.
  await vi.advanceTimersByTimeAsync(0)
  expect(shared.view.get().isAutoplayRefused).toBe(true)
  media.isRefusing = false
  window.dispatchEvent(new Event('pointerup'))
  receives({ isPlaying: false })
  // A single true shows that the refused start did not duck anything.
  expect(ducking).toEqual([true, false])
})

it('comes out of the speaker that was chosen for the meeting', async () => {
  // Puts the method on the prototype for this test alone, so that the page seems able to choose a
  // speaker; the fake element has its own version, which records the id.
  Object.assign(HTMLMediaElement.prototype, { setSinkId: () => {} })
  onTestFinished(() => void Reflect.deleteProperty(HTMLMediaElement.prototype, 'setSinkId'))
  chooseSpeaker('headset')
  const { media } = copyOf({})
  await vi.advanceTimersByTimeAsync(0)
  expect(media.sinkId).toBe('headset')
  chooseSpeaker(SYSTEM_DEFAULT_OUTPUT)
  await vi.advanceTimersByTimeAsync(0)
  expect(media.sinkId).toBe('')
})

it('silences notification sounds, and only those, while the gate is on', () => {
  const copies = [copyOf(AUTHORITY, { category: 'notification' }), copyOf(AUTHORITY)]
  setNotificationSoundGate(true)
  expect(copies.map(({ media }) => media.muted)).toEqual([true, false])
  // The gate mutes this page only, so the room hears nothing of it.
  expect(copies.flatMap(({ sent }) => sent)).toEqual([])
})
