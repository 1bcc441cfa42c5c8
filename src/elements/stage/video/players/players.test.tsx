/*
 * Checks the embed addresses, the YouTube, Vimeo and file players, and the muting that follows the
 * meeting's sound. Browser parts are replaced by small fakes: events are fired at them by hand,
 * and the tests compare the collected reports or the calls that reach the fake. The drive helper
 * mounts the hook for both embedded providers, while file players start directly and end through
 * an AbortController.
 */
import { renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { buildVideoEmbedUrl, VIMEO_PLAYER_ORIGIN } from '@/lib/links/embeddedVideo'
import { isMeetingSoundOff } from '@/stage/audio/meetingSound'
import { silencedWithMeeting } from '../../playback/silencedWithMeeting'
import type { YouTubePlayerOptions } from './loadYouTubeIframeApi'
import type { PlayerReport } from './StagePlayer'
import { startFilePlayer } from './startFilePlayer'
import { useEmbeddedVideoPlayer } from './useEmbeddedVideoPlayer'

afterEach(() => {
  // The YT global and the document.hidden spy are shared by the whole page and would otherwise
  // leak into later tests.
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * The reports array fills as the player speaks, so a test can read it after each step. The initial
 * volume of 70 is what the YouTube test expects back later.
 */
function drive(host: HTMLElement, provider: 'youtube' | 'vimeo', embedSrc: string) {
  const reports: PlayerReport[] = []
  const hostRef = { current: host }
  const onState = (report: PlayerReport) => void reports.push(report)
  const { result, unmount } = renderHook(() =>
    useEmbeddedVideoPlayer(hostRef, { provider, embedSrc, enabled: true, initialVolume: 70, onState }),
  )
  return { reports, player: result.current, unmount }
}

// In the first case 12.9 becomes start=12, an end of 12 adds no parameter, autoplay brings mute=1,
// and the loop names the video again as its playlist.
it.each([
  [
    'https://youtu.be/abc',
    { autoplay: true, loop: true, startAt: 12.9, endAt: 12 },
    'https://www.youtube-nocookie.com/embed/abc?autoplay=1&mute=1&controls=1&rel=0&modestbranding=1&playsinline=1&loop=1&playlist=abc&start=12',
  ],
  [
    'https://vimeo.com/12/key',
    { controls: false, jsApi: true, startAt: 3 },
    'https://player.vimeo.com/video/12?autoplay=0&muted=0&loop=0&controls=0&playsinline=1&api=1&h=key#t=3s',
  ],
  ['https://example.com/a.mp4', {}, null],
])('embeds %s', (link, options, address) => {
  expect(buildVideoEmbedUrl(link, options)).toBe(address)
})

it('drives YouTube’s player: an early refusal waits for readiness, and unmuting brings the volume back', async () => {
  const built: YouTubePlayerOptions[] = []
  const calls = { setVolume: vi.fn<(volume: number) => void>(), destroy: vi.fn<() => void>() }
  // A plain function works with `new` here: since it returns an object, that object becomes the
  // instance and its spies can be checked.
  function Player(_: HTMLElement, options: YouTubePlayerOptions) {
    built.push(options)
    return { ...calls, mute() {}, unMute() {}, getPlayerState: () => -1 }
  }
  // With Player already present, loadYouTubeIframeApi resolves without adding a script. It is
  // still a promise, hence the wait for the build below.
  vi.stubGlobal('YT', { Player, PlayerState: { ENDED: 0, PLAYING: 1, PAUSED: 2, BUFFERING: 3 } })
  const { reports, player, unmount } = drive(
    document.createElement('div'),
    'youtube',
    buildVideoEmbedUrl('https://youtu.be/abc')!,
  )
  await vi.waitFor(() =>
    expect(built).toMatchObject([{ videoId: 'abc', host: 'https://www.youtube-nocookie.com' }]),
  )
  const { events } = built[0]!
  // The refusal fires before readiness, yet its report must come second, after isLoaded.
  events.onAutoplayBlocked()
  events.onReady()
  expect(reports).toMatchObject([{ isLoaded: true, volume: 70 }, { autoplayBlocked: true }])

  // Volume 0 must not overwrite the last audible volume, so unmuting sets 70 again.
  player.setVolume(0)
  player.setMuted(false)
  expect(calls.setVolume).toHaveBeenLastCalledWith(70)
  events.onError({ data: 150 })
  expect(reports.at(-1)?.error).toContain('allows embedding')
  unmount()
  // 0 is the stub's ENDED. After unmounting, even this late event must add no report.
  events.onStateChange({ data: 0 })
  expect(reports.some(({ ended }) => ended)).toBe(false)
  expect(calls.destroy).toHaveBeenCalledOnce()
})

it('silences a video while the meeting’s sound is off, whatever its host sets meanwhile', () => {
  const setMuted = vi.fn<(isMuted: boolean) => void>()
  const life = new AbortController()
  const player = silencedWithMeeting({ setMuted }, life.signal)
  isMeetingSoundOff.set(true)
  // The wish to unmute is held back while the meeting is off, so the inner player gets true. Once
  // the sound returns, the remembered false goes through.
  player.setMuted(false)
  expect(setMuted).toHaveBeenLastCalledWith(true)
  isMeetingSoundOff.set(false)
  expect(setMuted).toHaveBeenLastCalledWith(false)
  life.abort()
})

it('hears Vimeo’s own frame alone, and its end once', () => {
  // An iframe outside the document has no window, and contentWindow is read-only, so the fake has
  // to be defined as a property.
  const contentWindow = { postMessage: vi.fn<(message: string, origin: string) => void>() }
  const frame = Object.defineProperty(document.createElement('iframe'), 'contentWindow', {
    value: contentWindow,
  })
  const { reports, player, unmount } = drive(frame, 'vimeo', '')
  const say = (message: object, origin = VIMEO_PLAYER_ORIGIN, source: object = contentWindow) =>
    window.dispatchEvent(
      Object.assign(new Event('message'), { data: JSON.stringify(message), origin, source }),
    )
  // Each of these two messages breaks one condition: the first has the wrong origin, the second
  // the wrong source.
  say({ event: 'ready' }, 'https://evil.example')
  say({ event: 'ready' }, VIMEO_PLAYER_ORIGIN, {})
  expect(reports).toEqual([])
  // No accepted 'ready' comes before these, so the first valid message itself must count as
  // loaded. 'finish' and 'ended' together give a single end.
  for (const message of [{ method: 'getDuration', value: 60 }, { event: 'finish' }, { event: 'ended' }])
    say(message)
  expect(reports).toMatchObject([{ isLoaded: true }, { duration: 60 }, { ended: true }])
  // A negative position is raised to 0 before it is sent.
  player.seekTo(-4)
  expect(contentWindow.postMessage).toHaveBeenLastCalledWith(
    '{"method":"setCurrentTime","value":0}',
    VIMEO_PLAYER_ORIGIN,
  )
  unmount()
})

// Only a silent file on a hidden page counts as paused by the browser. Zero decoded audio bytes
// mean silence, while 9 mean there is sound.
it.each([
  ['a muted file', { muted: true }, true, true],
  ['a file without a soundtrack', { webkitAudioDecodedByteCount: 0 }, true, true],
  ['a file with sound', { webkitAudioDecodedByteCount: 9 }, true, false],
  ['a muted file in view', { muted: true }, false, false],
])('tells whether the browser has paused %s by itself', (_, facts, hidden, isUnseen) => {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden)
  const surface = Object.assign(new EventTarget(), { paused: true, readyState: 0, ...facts })
  const reports: PlayerReport[] = []
  const life = new AbortController()
  startFilePlayer(surface as unknown as HTMLVideoElement, (report) => void reports.push(report), life.signal)
  surface.dispatchEvent(new Event('pause'))
  expect(reports).toEqual([{ isPlaying: false, isUnseen }])
  life.abort()
})

// The fake load puts currentTime back to 0, as a real reload does, so the player has to restore
// the position itself.
it('loads a failing file again twice in a row, from where it was', () => {
  const surface = Object.assign(new EventTarget(), {
    error: {},
    paused: false,
    readyState: 0,
    currentTime: 99.9,
    duration: 100,
    load: vi.fn<() => void>(() => void (surface.currentTime = 0)),
  })
  const reports: PlayerReport[] = []
  const life = new AbortController()
  startFilePlayer(surface as unknown as HTMLVideoElement, (report) => void reports.push(report), life.signal)
  const happens = (...names: string[]) => names.forEach((name) => surface.dispatchEvent(new Event(name)))
  // The reload starts from 99.75 rather than 99.9, a quarter of a second before the end at 100.
  happens('error', 'loadedmetadata')
  expect(surface.currentTime).toBe(99.75)
  surface.currentTime = 99.9
  // Progress after the first reload renews the allowance, so two more errors are retried silently.
  // That makes three loads in all.
  happens('timeupdate', 'error', 'error')
  expect(reports.some(({ error }) => error)).toBe(false)
  // The third error in a row without progress causes no further load and is reported.
  happens('error')
  expect(surface.load).toHaveBeenCalledTimes(3)
  expect(reports.at(-1)?.error).toBe('Failed to load video')
  life.abort()
})
