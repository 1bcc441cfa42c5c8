/*
 * Runs whole sessions against a test phone and checks what the engine was asked, what the session
 * shows and what the page itself sends and hears. A test replaces single answers of the phone,
 * tells it events as the engine would, and lets time pass with `waits`. Both sides are compared
 * because sound must come from one place: either the engine carries it or the page does. `answers`
 * stay in force until they are replaced or deleted, so the order of these steps matters within a
 * test.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { never, refusal, startTestPhone } from '../testing/startTestPhone'

// Some tests let 90 seconds pass on the phone, so its time has to run faster than the clock that
// this limit goes by.
vi.setConfig({ testTimeout: 30_000 })
afterEach(() => vi.unstubAllGlobals())

/**
 * The number 2 leaves room on both sides: 1 plays a stale event and 3 the next real one.
 */
const CALL_BEGAN = { began: true, ownershipBegan: true, phoneCall: true, seq: 2 }

describe('a call of the phone’s engine', () => {
  it('joins muted, goes on air as wished without a device of the page, and is silent from the press on Leave', async () => {
    const phone = await startTestPhone()
    expect(phone.asked('join')).toMatchObject([{ muted: true, publish: true, media: true, token: 'first' }])
    expect(phone.session()).toMatchObject({ nativeVoiceState: 'live', isMuted: false, isCameraOn: true })
    // The last value counts the devices that the page holds open; it must be 0 while the engine
    // has both the microphone and the camera.
    expect([phone.engine.isOnAir, phone.engine.isCameraOn, phone.openDevices()]).toEqual([true, true, 0])

    phone.session().beginTeardown()
    // A new token that arrives during the teardown must not put the call back on air.
    await phone.isTold({ token: 'second' })
    expect(phone.engine).toMatchObject({ isOnAir: false, isCameraOn: false })
    const onCaptureReleased = vi.fn<() => void>()
    await phone.session().leaveChannel({ onCaptureReleased })
    expect(phone.asked('leave')).toEqual([{ session: phone.engine.session, release: true }])
    expect(onCaptureReleased).toHaveBeenCalledOnce()
  })

  it.each([
    ['a join that is refused twice', { join: refusal() }, 'engine-start-failed'],
    ['a join that never answers', { join: never }, 'engine-start-failed'],
    ['permissions that never answer', { checkPermissions: never }, 'permission-check-failed'],
  ])('hands the meeting to the page after %s', async (_, answers, reason) => {
    const phone = await startTestPhone({ answers })
    // Long enough for the answers that never come to run into their time limits.
    await phone.waits(65_000)
    expect(phone.session()).toMatchObject({
      joined: true,
      nativeVoiceMode: false,
      nativeVoiceFallbackReason: reason,
      isMuted: true,
      error: 'Meeting audio switched to backup mode. Tap the mic to talk.',
    })
    // Not awaited, so that the others can join while the page is still opening its microphone.
    void phone.session().toggleMute()
    await phone.meets([2_000_000])
    expect([phone.sends(), phone.hears()]).toEqual([['audio', 'video'], [2_000_000]])
  })

  it('only listens on Android after that, and a tap tries the engine again under a voice of its own', async () => {
    const phone = await startTestPhone({ platform: 'android', answers: { join: refusal() } })
    await phone.waits(3_000)
    await phone.meets([2_000_000])
    expect(phone.hears()).toEqual([2_000_000])
    // From here on the phone gives its usual answer, so the tap below can succeed.
    delete phone.answers.join
    await phone.session().toggleMute({ muted: false })
    await phone.waits()
    // The page's client keeps its own seat for the video, so the engine joins with a separate
    // token and uid and without media.
    expect(phone.asked('join').at(-1)).toMatchObject({ token: 'voice', uid: 7, media: false })
    // The page now sends video only and plays nobody; otherwise each voice would be heard twice.
    expect([phone.engine.isOnAir, phone.sends(), phone.hears()]).toEqual([true, ['video'], []])
  })

  it('falls back at once when the voice token is refused', async () => {
    // 403 is among the statuses that count as a refusal, so the fallback is there without any
    // wait.
    const nativeVoiceToken = async () => ({ token: null, status: 403 })
    const phone = await startTestPhone({ plugin: 'NativeVoice', options: { nativeVoiceToken } })
    expect(phone.session().nativeVoiceFallbackReason).toBe('token-refused')
  })

  it('goes on listening when the microphone is refused', async () => {
    const denied = () => ({ microphone: 'denied' })
    const phone = await startTestPhone({ answers: { checkPermissions: denied, requestPermissions: denied } })
    await phone.session().toggleMute({ muted: false })
    // One join, and without publishing: the refusal costs the microphone but not the meeting.
    expect(phone.asked('join')).toMatchObject([{ publish: false }])
    expect([phone.session().isMuted, phone.engine.isOnAir]).toEqual([true, false])
  })

  it('waits for a phone call to end before it joins', async () => {
    // Unlike the other refusals, this code does not lead to backup mode, even after 90 seconds.
    const phone = await startTestPhone({ answers: { join: refusal('PHONE_CALL_ACTIVE') } })
    await phone.waits(90_000)
    expect(phone.session()).toMatchObject({
      nativeVoiceState: 'connecting',
      nativeVoiceCallInterrupted: true,
    })
    delete phone.answers.join
    // The event has no session, which the filter in `hearCall` lets through; there is no running
    // call whose session it could name.
    await phone.tells('callAvailable', { session: undefined })
    // Two joins are the refused one and the one after the event, so nothing was tried in between.
    expect([phone.asked('join').length, phone.engine.isOnAir]).toEqual([2, true])
  })

  it('restarts a stalled call once, and then asks for a tap', async () => {
    const phone = await startTestPhone()
    // The first stall adds a join to the one from the start, which makes 2. The second comes about
    // 21 seconds after that restart, within the gap of 60, so the count stays at 2.
    for (const joins of [2, 2]) {
      await phone.tells('state', { state: 'reconnecting' })
      await phone.waits(21_000)
      expect(phone.asked('join')).toHaveLength(joins)
    }
    expect(phone.session()).toMatchObject({ nativeVoiceState: 'failed', nativeVoiceNeedsReconnect: true })
    // Even after the gap has passed there is no further start until the tap, which makes the third
    // join.
    await phone.waits(60_000)
    await phone.session().toggleMute()
    await phone.waits()
    expect([phone.asked('join').length, phone.session().nativeVoiceState, phone.engine.isOnAir]).toEqual([
      3,
      'live',
      false,
    ])
  })

  it('comes back by itself after a lost connection', async () => {
    const phone = await startTestPhone()
    await phone.tells('connectionState', { state: 5 })
    await phone.tells('state', { state: 'failed', reason: 'connection' })
    await phone.waits(3_000)
    // With a native client the rejoin alone brings the engine back. A start from `hearState` as
    // well would show up as a further join.
    expect(phone.asked('join')).toHaveLength(2)
    expect(phone.session()).toMatchObject({
      nativeVoiceState: 'live',
      connectionState: 'CONNECTED',
      isMuted: false,
    })
  })

  it.each([
    ['ios', true],
    ['android', false],
  ] as const)(
    'on %s, opens the page’s camera anew after a gap in the connection: %s',
    async (platform, isNew) => {
      const phone = await startTestPhone({ platform, plugin: 'NativeVoice' })
      // Reads the track anew each time, so that it can be compared with the one from before the
      // gap.
      const camera = () => phone.session().localUser?.videoTrack
      const before = camera()
      phone.client().moveTo('RECONNECTING', 'NETWORK_ERROR')
      phone.client().moveTo('CONNECTED', 'NETWORK_ERROR')
      await phone.waits(2_000)
      // One open device also shows that, where the camera was opened anew, the old one was closed.
      expect([camera() !== before, phone.sends(), phone.openDevices()]).toEqual([isNew, ['video'], 1])

      await phone.losesNetwork()
      await phone.regainsNetwork()
      await phone.waits(2_000)
      expect([phone.session().isCameraOn, phone.sends(), phone.openDevices()]).toEqual([true, ['video'], 1])

      phone.client().moveTo('RECONNECTING', 'NETWORK_ERROR')
      // Switched off during the gap, the camera must stay off when the connection returns, with no
      // device left open.
      await phone.session().toggleCamera()
      phone.client().moveTo('CONNECTED', 'NETWORK_ERROR')
      await phone.waits(2_000)
      expect([phone.session().isCameraOn, phone.openDevices()]).toEqual([false, 0])
    },
  )

  it('stops sending for the audience, and sends again after a promotion', async () => {
    const phone = await startTestPhone()
    await phone.isTold({ role: 'audience' })
    expect(phone.engine).toMatchObject({ isOnAir: false, isCameraOn: false })
    await phone.isTold({ role: 'host', token: 'second' })
    // Leaves time for the tries at 0, 1 and 3 seconds, should the new role not be ready at once.
    await phone.waits(3_000)
    expect(phone.asked('setPublishing')).toEqual([
      { publish: false, token: 'first' },
      { publish: true, token: 'second' },
    ])
  })
})

describe('its microphone', () => {
  it.each([
    ['is refused', refusal()],
    ['never answers', never],
    ['answers that it is still on', () => ({ muted: false })],
  ])('goes with the whole call when a mute %s', async (_, setMuted) => {
    const phone = await startTestPhone()
    phone.answers.setMuted = setMuted
    // Not awaited, because in one of the cases the engine does not answer; the wait below has to
    // outlast that.
    void phone.session().forceMute()
    await phone.waits(32_000)
    expect(phone.engine.isOnAir).toBe(false)
    expect(phone.session()).toMatchObject({
      isMuted: true,
      error: 'Your microphone is off. You can still hear the meeting.',
    })
  })

  it('is not shown as muted when not even the call can be left', async () => {
    const phone = await startTestPhone()
    Object.assign(phone.answers, { setMuted: refusal(), leave: refusal() })
    // With neither a mute nor a leave confirmed, the microphone may still be live, so the session
    // must not claim that it is muted.
    await expect(phone.session().forceMute()).rejects.toMatchObject({ code: 'MIC_MUTE_FAILED' })
    expect(phone.session()).toMatchObject({ isMuted: false, nativeVoiceState: 'failed' })
  })

  it('is muted again after an unmute that was never answered, or that the room forbids', async () => {
    const phone = await startTestPhone({ options: { initialMicOn: false } })
    // The engine goes on air but does not say so, which is the dangerous half of an unanswered
    // unmute. A mute is answered, so the undo can work.
    phone.answers.setMuted = ({ muted }) => {
      phone.engine.isOnAir = !muted
      return muted ? undefined : never()
    }
    void phone.session().toggleMute()
    await phone.waits(31_000)
    expect([phone.engine.isOnAir, phone.session().microphonePendingOn]).toEqual([false, false])

    await phone.isTold({ microphoneAllowed: false })
    // The engine unmutes by itself and reports it. The room forbids the microphone, so the report
    // must lead to a mute and not to an open microphone on the page.
    phone.engine.isOnAir = true
    await phone.tells('micState', { muted: false })
    expect([phone.engine.isOnAir, phone.session().isMuted]).toEqual([false, true])
  })

  it('is muted when the session ends and the engine will not leave', async () => {
    const phone = await startTestPhone({ answers: { leave: never } })
    await phone.isTold({ enabled: false })
    // The leave stays unanswered, so silence has to come from a mute.
    await phone.waits(4_000)
    expect(phone.engine.isOnAir).toBe(false)
  })

  it('says so when the phone refuses new audio settings', async () => {
    const phone = await startTestPhone()
    expect(await phone.session().refreshAudioProcessing()).toBe(true)
    phone.answers.setNoiseCleanup = refusal()
    expect(await phone.session().refreshAudioProcessing()).toBe(false)
  })

  it('never takes the sound from another call, and brings the loudspeaker back afterwards', async () => {
    const phone = await startTestPhone()
    const resumes = () => phone.asked('setMuted').filter(({ resume }) => resume)
    phone.answers.getRoute = () => ({ kind: 'earpiece', ownership: { phoneCall: true } })
    await phone.tells('interruption', CALL_BEGAN)
    // Number 1 is older than the 2 in `CALL_BEGAN`, so this end is ignored and the interruption
    // lasts.
    await phone.tells('interruption', { began: false, seq: 1 })
    await phone.waits(1_000)
    expect([phone.session().isMuted, resumes()]).toEqual([true, []])

    // No event announces the end of the phone call here; the resume follows from asking for the
    // route again.
    phone.answers.getRoute = () => ({ kind: 'earpiece', ownership: { phoneCall: false } })
    await phone.waits(1_000)
    expect(resumes()).toEqual([{ muted: false, resume: true, auto: true }])
    await phone.tells('interruption', { began: false, seq: 3 })
    // The route was the earpiece during the call, so the loudspeaker has to be asked for once the
    // sound is back.
    expect([phone.session().isMuted, phone.asked('setRoute')]).toMatchObject([false, [{ kind: 'speaker' }]])
  })

  it('asks for the sound again when the next call is interrupted, whatever became of the last one', async () => {
    const phone = await startTestPhone({ answers: { getRoute: () => ({ ownership: { phoneCall: true } }) } })
    await phone.tells('interruption', CALL_BEGAN)
    await phone.waits(7_000)
    // `sdk` is neither final nor left to the rejoin, so a new start follows while the interruption
    // is still unresolved.
    await phone.tells('state', { state: 'failed', reason: 'sdk' })
    await phone.waits(3_000)
    phone.answers.getRoute = () => ({ ownership: { phoneCall: false } })
    await phone.tells('interruption', { ...CALL_BEGAN, seq: 3 })
    await phone.waits(1_000)
    // Exactly one resume shows that the attempts left over from the first interruption neither
    // block the second nor add to it.
    expect(phone.asked('setMuted').filter(({ resume }) => resume)).toHaveLength(1)
  })

  it('keeps levels under the person, and drops those that are not reported any more', async () => {
    const phone = await startTestPhone()
    await phone.tells('userJoined', { uid: 2_000_000 })
    await phone.tells('volumes', {
      speakers: [
        { uid: 2_000_000, level: 51 },
        { uid: 1_002_000_000, level: 255 },
      ],
    })
    await phone.tells('volumes', { speakers: [{ uid: 0, level: 51 }] })
    // Levels go from 0 to 255 and are shown in percent: 51 / 255 gives 20, and 255 gives 100. The
    // voice 1_002_000_000 counts for person 2_000_000, and uid 0 for the local person. The second
    // report lacks the first person, who stays until the level expires.
    expect(Object.fromEntries(phone.session().speakerVolumes)).toEqual({ 1_000_001: 20, 2_000_000: 100 })
    await phone.waits(2_000)
    expect(phone.session().speakerVolumes.size).toBe(0)
  })
})
