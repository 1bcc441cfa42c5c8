/*
 * Checks how copies of one video stay together, with a simple player in place of a real one and no
 * network. Each copy collects in sent what it would tell the room, and a test hands these updates
 * to other copies in the order it wants to examine. The player's position stands still unless a
 * seek or a test moves it, so differences in seconds are exact. Reports, takeovers and repeated
 * pauses depend on time and are driven by the fake clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readVideo, type VideoRuntime } from '../../records/media/video'
import { SharedVideo, type SharedVideoInputs } from './SharedVideo'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A loaded copy of a video of 100 s, with a player that does at once what it is told. */
function copyOf(role: Partial<SharedVideoInputs>, data: object = {}) {
  const sent: VideoRuntime[] = []
  const onVideoEnd = vi.fn<() => void>()
  const video = readVideo({ file_url: '/clip.webm', ...data })
  const inputs = {
    video,
    runtime: null,
    onVideoEnd,
    onPlaybackUpdate: (update: VideoRuntime) => void sent.push(update),
    ...role,
  }
  // The order matters: attach comes before the report that the video is loaded, because that
  // report brings the player to the room's state. An authority also publishes then, so its sent
  // already holds one update when copyOf returns.
  const shared = new SharedVideo(inputs)
  const player = { at: 0, isPlaying: false, isMuted: false }
  const setPlaying = (isPlaying: boolean) => {
    if (isPlaying === player.isPlaying) return
    player.isPlaying = isPlaying
    // The player answers a moment later, not within play or pause. A test that never awaits
    // therefore does not see these answers before its checks.
    queueMicrotask(() => shared.hear({ isPlaying: player.isPlaying }))
  }
  shared.attach({
    play: () => setPlaying(true),
    pause: () => setPlaying(false),
    seekTo: (seconds) => void (player.at = seconds),
    setMuted: (isMuted) => void (player.isMuted = isMuted),
    setVolume() {},
    position: () => player.at,
  })
  shared.hear({ isLoaded: true, duration: 100 })
  return {
    shared,
    player,
    sent,
    onVideoEnd,
    // Starts from the first inputs each time. A role given through becomes is lost again here, so
    // a test that needs both passes the runtime to becomes.
    receives: (runtime: VideoRuntime | undefined) =>
      shared.setInputs({ ...inputs, runtime: runtime ?? null }),
    becomes: (changes: Partial<SharedVideoInputs>) => shared.setInputs({ ...inputs, ...changes }),
    // The player moves first, since the copy asks it for its position and uses the sample mainly
    // to notice the end or to plan a report.
    reaches(currentTime: number) {
      player.at = currentTime
      shared.hear({ sample: true, currentTime })
    },
  }
}
const AUTHORITY = { isHost: true, isBroadcastAuthority: true }

it('starts a late copy where the room is, and then jumps only for a seek or beyond the tolerance', () => {
  const { player, receives, sent } = copyOf({ runtime: { isPlaying: true, currentTime: 95, seq: 1 } })
  expect(player).toMatchObject({ at: 95, isPlaying: true })
  // The copy stays at 95, so 96.8 is 1.8 seconds off and tolerated, while 97.1 is 2.1 off and
  // makes it jump. From there 96.5 is only 0.6 away, but a seek is followed anyway.
  const placeAfter = (update: VideoRuntime) => (receives({ isPlaying: true, ...update }), player.at)
  expect(placeAfter({ currentTime: 96.8, seq: 2 })).toBe(95)
  expect(placeAfter({ currentTime: 97.1, seq: 3 })).toBe(97.1)
  expect(placeAfter({ currentTime: 96.5, seek: true, seq: 4 })).toBe(96.5)
  expect(sent).toEqual([])
})

it('does not repeat a seek when the element is edited', () => {
  const { player, receives, reaches } = copyOf({})
  receives({ currentTime: 10, seek: true, seq: 1 })
  reaches(11)
  // Equal content in a new object, as after an edit. Following it would throw the copy back from
  // 11 to 10.
  receives({ currentTime: 10, seek: true, seq: 1 })
  expect(player.at).toBe(11)
})

it('carries on after the authority has reloaded, and never follows its own late reports', async () => {
  const { player, sent, receives, reaches } = copyOf({
    ...AUTHORITY,
    runtime: { isPlaying: true, currentTime: 40, seq: 1 },
  })
  expect(sent).toMatchObject([{ isPlaying: true, currentTime: 40 }])
  // The three samples share one pending report, which reads the position when it is sent: 50.2.
  for (const position of [50, 50.1, 50.2]) reaches(position)
  await vi.advanceTimersByTimeAsync(500)
  expect(sent.map(({ currentTime }) => currentTime)).toEqual([40, 50.2])
  // The first own report comes back late. Obeying it would mean a jump back of more than 10
  // seconds.
  receives(sent[0])
  expect(player.at).toBe(50.2)
})

it('plays on for the room when the authority’s own copy fails', async () => {
  const { shared, sent } = copyOf({ ...AUTHORITY, runtime: { isPlaying: true, currentTime: 40, seq: 1 } })
  await vi.advanceTimersByTimeAsync(0)
  // The pause comes together with an error, so it concerns this copy alone and nothing more is
  // published.
  shared.hear({ error: 'Failed to load video', isPlaying: false })
  expect(sent.map(({ isPlaying }) => isPlaying)).toEqual([true])
})

it('plays on for the room when the browser pauses the authority’s hidden video, if it lets it', async () => {
  const { shared, player, sent } = copyOf(AUTHORITY)
  await vi.advanceTimersByTimeAsync(1000)
  const pauseUnseen = () => {
    player.isPlaying = false
    shared.hear({ isPlaying: false, isUnseen: true })
  }
  pauseUnseen()
  expect([player.isPlaying, sent.at(-1)?.isPlaying]).toEqual([true, true])
  // No time has passed since the copy resumed, so it takes the browser's second pause as final and
  // tells the room.
  pauseUnseen()
  expect([player.isPlaying, sent.at(-1)?.isPlaying]).toEqual([false, false])
})

it('pauses for everybody, and at once, when a co-host’s pause crosses a report', async () => {
  const host = copyOf(AUTHORITY)
  // Both join with the host's first update, so all three copies play.
  const [cohost, guest] = [copyOf({ isHost: true, runtime: host.sent[0] }), copyOf({ runtime: host.sent[0] })]
  const copies = [host, cohost, guest]
  host.reaches(5)
  await vi.advanceTimersByTimeAsync(500)
  cohost.reaches(5)
  cohost.shared.pause()
  // The pause arrives first, then the host's report that was sent before it and still says that
  // the video plays.
  for (const update of [cohost.sent[0], host.sent[1]]) {
    for (const copy of copies) copy.receives(update)
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(copies.map(({ player }) => player.isPlaying)).toEqual([false, false, false])
  // The pause carries an action id, which makes the authority answer with its own state after one
  // report interval.
  await vi.advanceTimersByTimeAsync(500)
  expect(host.sent.at(-1)).toMatchObject({ isPlaying: false, currentTime: 5 })
})

it('ends once at the end of the trim, for the room only on the authority', () => {
  const playback = { start_at: 5, end_at: 20 }
  const [host, guest] = [
    copyOf(AUTHORITY, { playback }),
    copyOf({ runtime: { currentTime: 19 } }, { playback }),
  ]
  // The second position past the end must change nothing, as the copy already counts as ended. The
  // host reports 20 and not 20.1, because the position is cut to the trim.
  for (const position of [20.1, 20.2]) for (const copy of [host, guest]) copy.reaches(position)
  expect(host.sent.at(-1)).toMatchObject({ isPlaying: false, currentTime: 20, seek: true })
  expect([host, guest].map(({ onVideoEnd }) => onVideoEnd.mock.calls.length)).toEqual([1, 0])
  // A report from just before the end must not start the guest's copy over.
  guest.receives({ isPlaying: true, currentTime: 19.8, seq: 1 })
  // 19.8 is only 0.4 seconds from the guest's 20.2, so there is no jump, and without a jump an
  // ended copy does not play.
  expect(guest.player.isPlaying).toBe(false)
})

it.each([
  ['has ended', undefined, 1],
  ['a co-host has started again', { isPlaying: true, currentTime: 3, seek: true, seq: 9 }, 0],
])('a page that plays for the room again takes off a video that %s', async (_, heard, ends) => {
  const { becomes, reaches, onVideoEnd } = copyOf({ isHost: true }, { playback: { end_at: 20 } })
  // The copy ends while it is not the authority, so it pauses but tells nobody yet.
  reaches(20.1)
  becomes(AUTHORITY)
  // Comes before the wait for the takeover is over. The seek to 3 clears the ended state, so the
  // takeover then publishes the position instead of the end.
  becomes({ ...AUTHORITY, runtime: heard ?? null })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(onVideoEnd).toHaveBeenCalledTimes(ends)
})

it('tells the room of a pause that was pressed while its host was cut off', async () => {
  const { shared, sent, reaches, becomes } = copyOf({ isHost: true })
  reaches(12)
  shared.pause()
  // Drops the update of the press itself, which counts as lost. What is checked is the one that
  // the takeover sends.
  sent.length = 0
  becomes(AUTHORITY)
  await vi.advanceTimersByTimeAsync(5_000)
  expect(sent).toMatchObject([{ isPlaying: false, currentTime: 12 }])
})

it('takes the sound that its host sets in the editor, and keeps what was set on stage through other edits', () => {
  const { shared, player, sent, becomes } = copyOf(AUTHORITY)
  shared.setVolume(70)
  // A new name leaves the opening sound as it was, so the 70 stays. The muted mode below changes
  // that sound and replaces the one set on stage.
  becomes({ ...AUTHORITY, video: readVideo({ file_url: '/clip.webm', name: 'New' }) })
  expect(sent.at(-1)).toMatchObject({ volume: 70, isMuted: false })
  becomes({ ...AUTHORITY, video: readVideo({ file_url: '/clip.webm', playback: { audio_mode: 'muted' } }) })
  expect([player.isMuted, sent.at(-1)?.isMuted]).toEqual([true, true])
})

it('loops a background video silently, and takes the loop’s end for the neighbor of its start', () => {
  const { player, reaches, receives } = copyOf(
    { runtime: { isPlaying: true, currentTime: 19 } },
    { display_mode: 'background', playback: { start_at: 5, end_at: 20 } },
  )
  reaches(20)
  // The copy has just jumped to 5, so 19.8 looks 14.8 seconds away. The loop is 15 long, which
  // makes the real distance 0.2, and no jump follows. The unmuting is ignored for a background
  // video.
  receives({ isPlaying: true, currentTime: 19.8, isMuted: false, seq: 1 })
  expect(player).toEqual({ at: 5, isPlaying: true, isMuted: true })
})

it('plays muted for a guest whose browser refuses sound, until they ask for it', () => {
  const { shared, player, receives } = copyOf({})
  shared.hear({ autoplayBlocked: true })
  // After a refusal the copy no longer takes its sound from the room, so this update cannot unmute
  // it. Asking for playback here gives the sound back to the room, which is not muted.
  receives({ isPlaying: true, isMuted: false, seq: 1 })
  expect(player.isMuted).toBe(true)
  shared.playHere()
  expect(player.isMuted).toBe(false)
})
