/*
 * Plays engine events to the native client through a test phone and checks what the page shows and
 * what the engine is asked. `tells` sends an event, `asked` returns the requests made so far,
 * `answers` swaps a reply for a refusal or for one that stays pending, and `waits` lets time pass.
 * Cases therefore read in order: bring the call to a state, note how many requests exist, change
 * one thing, then compare only what came after. They cover remote videos, translated voices, the
 * own camera and screen sharing.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { classifyPhoneCameraError } from '../camera/cameraIssues'
import { never, refusal, startTestPhone } from '../testing/startTestPhone'
import { toNativeEncoderConfig } from './ClientCamera'
import type { NativeRtcClient } from './NativeRtcClient'

vi.setConfig({ testTimeout: 30_000 })
afterEach(() => vi.unstubAllGlobals())

const uid = 2_000_000
const VOICE = 991_000_001
/**
 * The state that lets a picture be shown: sees() is empty after the announcement and holds the uid
 * right after this event.
 */
const DECODING = { uid, state: 2, reason: 0 }

/**
 * Brings one remote user to a visible picture, checking on the way that an announced camera alone
 * shows nothing. The added receives() lists the `subscribed` flags written to the engine so far,
 * in order.
 */
async function startWithPicture() {
  const phone = await startTestPhone()
  await phone.tells('userJoined', { uid })
  await phone.tells('remotePublished', { uid, kind: 'video', source: 'capture' })
  expect([phone.sees(), phone.tile(uid)?.isCameraAnnounced]).toEqual([[], true])
  await phone.tells('remoteVideoState', DECODING)
  expect(phone.sees()).toEqual([uid])
  return { ...phone, receives: () => phone.asked('setRemoteVideo').map(({ subscribed }) => subscribed) }
}

describe('somebody’s video', () => {
  it('is received anew when their camera comes back, and shown only with a fresh picture', async () => {
    const phone = await startWithPicture()
    await phone.tells('remotePublished', { uid, kind: 'video', source: 'capture', published: false })
    // A frame that arrives after the camera went away must not bring the picture back.
    await phone.tells('firstFrame', { uid, width: 320, height: 180 })
    expect(phone.sees()).toEqual([])
    // Earlier writes are counted first, so that the slice below holds only those caused by the
    // camera's return.
    const before = phone.receives().length
    await phone.tells('remotePublished', { uid, kind: 'video', source: 'capture' })
    // The engine is told false and then true, so reception starts anew. The picture stays away
    // until decoding is reported again.
    expect([phone.receives().slice(before), phone.sees()]).toEqual([[false, true], []])
    await phone.tells('remoteVideoState', DECODING)
    expect(phone.sees()).toEqual([uid])
  })

  it('follows statistics that say the same for a while, and no event of an older call', async () => {
    const phone = await startWithPicture()
    // This leave carries the number of an earlier session, so it is dropped and the user is still
    // there for the statistics below.
    await phone.tells('userLeft', { uid, session: phone.engine.session - 1 })
    // Each row gives a decoder rate and what is seen before and after it has held. A rate of 0
    // keeps the picture for the first two samples and removes it at the third; 15 brings it back
    // the same way.
    for (const [decoderFps, before, after] of [
      [0, [uid], []],
      [15, [], [uid]],
    ] as const) {
      await phone.tells('remoteVideoStats', { uid, decoderFps })
      await phone.tells('remoteVideoStats', { uid, decoderFps })
      expect(phone.sees()).toEqual(before)
      // This is exactly the window of FrameVerdicts, which accepts an age equal to it. Time alone
      // changes nothing: the next sample has to deliver the verdict.
      await phone.waits(1_500)
      await phone.tells('remoteVideoStats', { uid, decoderFps })
      expect(phone.sees()).toEqual(after)
    }
  })

  it('of a frozen screen keeps its last picture, and is not received until it goes on', async () => {
    const phone = await startTestPhone()
    const share = 999_000_001
    await phone.tells('userJoined', { uid: share })
    const client = phone.session().rtcClient as NativeRtcClient
    const [user] = client.remoteUsers
    if (!user) throw new Error('Nobody shares.')
    await client.subscribe(user, 'video')
    await phone.tells('firstFrame', { uid: share, width: 1280, height: 720 })
    const before = phone.asked('setRemoteVideo').length
    // Freezing twice must write only once, so these three calls leave just two writes, false and
    // then true.
    for (const isFrozen of [true, true, false]) {
      client.setShareFrozen(isFrozen)
      await phone.waits()
      // The user still counts as having video while reception is off; that is what keeps the last
      // picture in place.
      expect(user.hasVideo).toBe(true)
    }
    const writes = phone.asked('setRemoteVideo').slice(before)
    expect(writes.map(({ subscribed }) => subscribed)).toEqual([false, true])
  })

  it('is refreshed until the engine takes it', async () => {
    const phone = await startWithPicture()
    phone.answers.setRemoteVideo = refusal()
    // The camera goes while the engine refuses each write. No new announcement follows in this
    // case, so the picture has to return without one.
    await phone.tells('remotePublished', { uid, kind: 'video', published: false })
    await phone.waits(5_000)
    delete phone.answers.setRemoteVideo
    await phone.waits(2_000)
    await phone.tells('remoteVideoState', DECODING)
    expect(phone.sees()).toEqual([uid])
  })
})

describe('a translated voice', () => {
  // Joins a translated voice and subscribes to it without playing it. `listening` and `volume` are
  // functions because the tests read them again after later steps: all listening writes so far,
  // and the latest volume.
  async function startWithVoice() {
    const phone = await startTestPhone()
    await phone.tells('userJoined', { uid: VOICE })
    const client = phone.session().rtcClient
    const track = await client?.subscribe({ uid: VOICE, hasAudio: true, hasVideo: false }, 'audio')
    if (!client || !track) throw new Error('No client.')
    const listening = () => phone.asked('setTranslationAudio').map((write) => write.listening)
    return { phone, client, track, listening, volume: () => phone.asked('setRemoteVolume').at(-1)?.volume }
  }

  it('is silent until it is played, and silenced at once, also behind a write that hangs', async () => {
    const { phone, track, listening, volume } = await startWithVoice()
    // Before anyone plays it, the voice has already been set to volume 0 and the engine told not
    // to listen.
    expect([volume(), listening()]).toEqual([0, [false]])
    phone.answers.setTranslationAudio = never
    track.play()
    expect(volume()).toBe(100)
    track.stop()
    // Stopping works through the volume at once. The matching write of false has to wait behind
    // the hanging true, so the list still ends with true.
    expect([volume(), listening()]).toEqual([0, [false, true]])
    delete phone.answers.setTranslationAudio
    // By now the hanging write no longer holds up the queue, and the waiting false goes out as the
    // third entry.
    await phone.waits(4_000)
    expect(listening()).toEqual([false, true, false])
  })

  it('is given up after three retries, until somebody asks again', async () => {
    const { phone, client, track, listening } = await startWithVoice()
    phone.answers.setTranslationAudio = refusal()
    track.play()
    await phone.waits(10_000)
    // Five writes: the false from the start, the first true, and three retries of it. After that
    // the failure is reported and nothing more is sent.
    expect([listening().length, client.hasTranslationAudioFailure?.()]).toEqual([5, true])
    delete phone.answers.setTranslationAudio
    client.retryTranslationAudio?.()
    await phone.waits()
    expect([track.isPlaybackConfirmed?.(), client.hasTranslationAudioFailure?.()]).toEqual([true, false])
  })
})

describe('the own camera', () => {
  it('starts once its background is known, also when that is after the join', async () => {
    const background = { choice: null, ready: false, revision: 0 }
    const phone = await startTestPhone({ options: { background } })
    expect(phone.engine.isCameraOn).toBe(false)
    // Only readiness changes here; the choice is still null. A camera without a background also
    // waits until that is known.
    await phone.isTold({ background: { ...background, ready: true } })
    expect(phone.engine.isCameraOn).toBe(true)
  })

  it('goes off when the phone refuses its background', async () => {
    // `doMock` is not hoisted and affects only later imports, so it has to stand before the phone
    // starts. The other features keep their real values.
    vi.doMock('@/lib/settings/features', async (load) => ({
      ...(await load<object>()),
      isBuildFeatureEnabled: () => true,
    }))
    const background = { choice: { mode: 'color', color: '#ff0000' } as const, ready: true, revision: 0 }
    const answers = { setVideoEffects: refusal() }
    const phone = await startTestPhone({ answers, options: { background } })
    vi.doUnmock('@/lib/settings/features')
    // The camera was not switched on even for a moment: the background is settled before any
    // request to start it.
    expect(phone.asked('setCamera')).not.toContainEqual({ on: true })
    expect(phone.session().isCameraOn).toBe(false)

    // With the background accepted, the same toggle now starts the camera, so an earlier refusal
    // does not lock it.
    answers.setVideoEffects = () => ({}) as never
    await phone.session().toggleCamera()
    expect(phone.engine.isCameraOn).toBe(true)
  })

  it('shows as off when the phone takes it, and ends the call when it will not go off', async () => {
    const phone = await startTestPhone()
    await phone.tells('cameraFailed', { reason: 3 })
    expect([phone.session().isCameraOn, phone.engine.isCameraOn]).toEqual([false, false])
    await phone.session().toggleCamera()
    // The camera is on again at this point. The next toggle asks for off and gets no reply, and
    // that is what ends the call with a fallback reason.
    phone.answers.setCamera = never
    await phone.session().toggleCamera()
    await phone.waits(9_000)
    expect([phone.engine.isCameraOn, phone.session().nativeVoiceFallbackReason]).toEqual([
      false,
      'camera-lock-failed',
    ])
  })

  it('can be previewed before a call; only a start that fails says so', async () => {
    const phone = await startTestPhone({ answers: { stopPreview: refusal() } })
    const { NativeVoiceClient } = await import('../bridge/NativeVoiceClient')
    await NativeVoiceClient.startPreview('studio')
    expect(phone.asked('startPreview')).toEqual([{ appId: 'studio' }])
    // A refused stop resolves to null, while a refused start further down rejects with the
    // engine's message.
    await expect(NativeVoiceClient.stopPreview()).resolves.toBeNull()
    phone.answers.startPreview = refusal()
    await expect(NativeVoiceClient.startPreview('studio')).rejects.toThrow('Refused')
  })

  // The longer side becomes the height: 640 by 480 turns into 480 by 640, and 1920 by 1080 comes
  // down to 720 by 1280. A missing frame rate gives 24, and a side of zero gives null instead of a
  // configuration.
  it.each([
    [
      { width: 1920, height: 1080 },
      { width: 720, height: 1280, fps: 24 },
    ],
    [
      { width: 640, height: 480, frameRate: 15 },
      { width: 480, height: 640, fps: 15 },
    ],
    [{ width: 0, height: 480 }, null],
  ])('is encoded upright: %j', (wish, encoder) => expect(toNativeEncoderConfig(wish)).toEqual(encoder))

  // An engine code or a message ending in a number passes through. A message with a name in it
  // becomes 'other', and another error type gives only its type, so user text stays out of
  // reports.
  it.each([
    [{ code: -1003 }, 'engine -1003'],
    [new Error('Camera change failed (12)'), 'Camera change failed (12)'],
    [new Error('Camera change failed for Hana'), 'other'],
    [new TypeError('secret'), 'TypeError'],
  ])('reports %o without free text', (error, reason) => expect(classifyPhoneCameraError(error)).toBe(reason))
})

it('shares the screen through the engine, and never shows it to the sharer', async () => {
  // The handler for expiring tokens also supplies the token for the screen's own seat, as the join
  // request below shows.
  const phone = await startTestPhone({ options: { onTokenExpiring: () => 'screen' } })
  const { FakeCapture } = await import('@/realtime/engine/testing/fakeTracks')
  const placeholder = new FakeCapture('video')
  // The start is awaited only after the phone has had time to answer, since its result is the uid
  // of the new seat.
  const sharing = phone.session().startScreenShare(placeholder as unknown as MediaStreamTrack)
  await phone.waits()
  const shareUid = (await sharing) ?? 0
  // The engine announces the sharer's own screen like any other user. The client must recognise
  // that uid and not ask for its video.
  await phone.tells('userJoined', { uid: shareUid })
  expect(phone.asked('joinScreenShare')).toEqual([{ token: 'screen', channel: 'room', uid: shareUid }])
  expect(phone.asked('setRemoteVideo').some(({ subscribed }) => subscribed)).toBe(false)
  // The engine does not confirm the leave, yet the placeholder has to end at once, without waiting
  // for it.
  phone.answers.leaveScreenShare = never
  void phone.session().stopScreenShare()
  expect(placeholder.readyState).toBe('ended')
})
