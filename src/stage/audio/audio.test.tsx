/*
 * Checks which sounds of a room are played, how one sound reacts to events, and how speaker
 * switches are retried and ordered. A fake track records its `play` and `stop` calls, and fake
 * timers let the tests step to the exact millisecond at which a delay ends. The interruption is
 * state outside the sound, so the test that turns it on also turns it off.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ParticipantTile } from '@/realtime/engine/session/ParticipantTile'
import type { RemoteAudioTrack } from '@/realtime/media/tracks'
import {
  announceAudioEvent,
  NATIVE_AUDIO_ROUTE_EVENT,
  REMOTE_AUDIO_REPLAY_EVENT,
} from '@/realtime/playback/audioEvents'
import { setExternalAudioInterruption } from '@/realtime/playback/stageAudio'
import { createOutputDeviceApplier } from './outputDeviceApplier'
import { RemoteSound } from './RemoteSound'
import { listRemoteSounds } from './remoteSounds'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Two tracks made with the same id count as the same sound, although they are different objects.
 * `capture` is handed out by reference, so a test can change `readyState` later. `heard` empties
 * the record as it reads it and so tells only what happened since the last call.
 */
function createTrack(id: string) {
  const calls: string[] = []
  const capture = { id, readyState: 'live' }
  const track = {
    getMediaStreamTrack: () => capture,
    play: () => calls.push('play'),
    stop: () => calls.push('stop'),
    setVolume: () => {},
  } as unknown as RemoteAudioTrack
  return { track, capture, heard: () => calls.splice(0).join(' ') }
}

// Person 2 carries the media id of the local person 1 and is dropped as an echo. Person 3 is
// ducked: 150 × 0.3 = 45, so the scale is 0.45. The screen share of 9 is also in `auxAudio`, so it
// is listed once, as `aux-9`, at full scale.
it('plays each remote sound once, at its volume, and never an echo', () => {
  const person = (id: string, sound: string, facts?: object) =>
    ({
      id,
      rawUid: id,
      participantId: `p${id}`,
      audioTrack: createTrack(sound).track,
      ...facts,
    }) as ParticipantTile
  const sounds = listRemoteSounds({
    participants: [
      person('1', 'own', { isLocal: true }),
      person('2', 'own'),
      person('3', 'a'),
      person('9', 'b', { isScreenShare: true }),
    ],
    auxAudio: [{ uid: '9', audioTrack: createTrack('b').track, hasVideo: true, ownerUid: '3' }],
    participantPlaybackVolumes: { 3: 150 },
    duckedSpeakerIds: ['p3'],
    originalSpeechVolume: 0.3,
  })
  expect(sounds).toMatchObject([
    { key: '3', volumeScale: 0.45 },
    { key: 'aux-9', volumeScale: 1 },
  ])
})

describe('a remote sound', () => {
  let sound: RemoteSound
  const start = (readyState = 'live') => {
    const made = createTrack('a')
    made.capture.readyState = readyState
    sound = new RemoteSound(made.track, '42', { volume: 100, speakerId: '' })
    // Creating the sound plays a live track at once. That first call is thrown away, so the tests
    // see only what their own events cause.
    made.heard()
    return made
  }
  afterEach(() => sound.close())

  it('is replayed only when it is meant, and restarted once after a burst of route changes', () => {
    const { heard } = start()
    announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT, { uid: 7 })
    announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT, { uid: 42 })
    expect(heard()).toBe('play')
    // The second event comes 100 ms after the first and begins the 600 ms wait anew. After 599 ms
    // more, the first wait would have been over, but the new one lacks 1 ms, so nothing has been
    // heard.
    for (const waitMs of [100, 599]) {
      announceAudioEvent(NATIVE_AUDIO_ROUTE_EVENT)
      vi.advanceTimersByTime(waitMs)
    }
    expect(heard()).toBe('')
    vi.advanceTimersByTime(9000)
    expect(heard()).toBe('stop play')
  })

  it('plays on untouched while the page is hidden, and makes up for a change of route once it is seen', () => {
    const { heard } = start()
    const show = (isShown: boolean) => {
      vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isShown)
      document.dispatchEvent(new Event('visibilitychange'))
    }
    show(false)
    // The event starts no timer on a hidden page. It only leaves a restart owed, which the next
    // `visibilitychange` schedules.
    announceAudioEvent(NATIVE_AUDIO_ROUTE_EVENT)
    vi.advanceTimersByTime(9000)
    expect(heard()).toBe('')
    show(true)
    vi.advanceTimersByTime(600)
    expect(heard()).toBe('stop play')
  })

  it('stays silent during a call and returns after it', () => {
    const { heard } = start()
    setExternalAudioInterruption(true)
    announceAudioEvent(REMOTE_AUDIO_REPLAY_EVENT)
    // A replay event during the interruption may stop the track again, so only `play` is ruled
    // out.
    expect(heard()).not.toContain('play')
    setExternalAudioInterruption(false)
    expect(heard()).toBe('play')
  })

  it('waits for a track that cannot play yet', () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { heard, capture } = start('ended')
    vi.advanceTimersByTime(2100)
    // No event tells the sound that the track is live now. A later retry has to find out by
    // itself.
    capture.readyState = 'live'
    vi.advanceTimersByTime(1400)
    expect(heard()).toBe('play')
  })
})

describe('the choice of a speaker', () => {
  it('tries a failing device three times, tells once, and tries again only when rearmed', async () => {
    const [setDeviceId, onError] = [vi.fn().mockRejectedValue(new Error('gone')), vi.fn()]
    const applier = createOutputDeviceApplier({ getDeviceId: () => 'a', setDeviceId, onError })
    applier.apply('track')
    // The attempts fall at 0, 150 and 450 ms, as the pause grows from 150 to 300 ms. The second
    // `apply` asks for the same target and device, so it is ignored even after the device was
    // given up.
    await vi.advanceTimersByTimeAsync(450)
    applier.apply('track')
    await vi.advanceTimersByTimeAsync(5000)
    expect([setDeviceId.mock.calls.length, onError.mock.calls.length]).toEqual([3, 1])
    applier.rearm('track')
    await vi.advanceTimersByTimeAsync(0)
    expect(setDeviceId).toHaveBeenCalledTimes(4)
  })

  it('ends on the later of two quick choices, however slow the first one is', async () => {
    let [wanted, playing] = ['slow', '']
    const setDeviceId = async (_: string, id: string) => {
      // Switches run one after another: the quick one waits for the slow one to end at 900 ms and
      // is done at 910 ms. Side by side, the quick one would end at 15 ms and the slow one would
      // overwrite it.
      await new Promise((done) => setTimeout(done, id === 'slow' ? 900 : 10))
      playing = id
    }
    const applier = createOutputDeviceApplier({ getDeviceId: () => wanted, setDeviceId })
    applier.apply('track')
    await vi.advanceTimersByTimeAsync(5)
    wanted = 'quick'
    applier.apply('track')
    await vi.advanceTimersByTimeAsync(2000)
    expect(playing).toBe('quick')
  })
})
