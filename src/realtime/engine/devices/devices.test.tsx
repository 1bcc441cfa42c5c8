/*
 * Runs a session's microphone and camera against fake hardware and a fake network client, and
 * compares what others would hear and see with what the user is shown. startSession builds an
 * engine, gives it its devices through installDevices and returns the device actions with the
 * fakes behind them; startOnAir goes on until both tracks are sent. Time is faked, so slow opens,
 * retries and timeouts move on when pass is awaited, and a call that has to wait for a timer is
 * started with void. Faults go on devices.beforeOpen before the step that opens a device. Whatever
 * a test does, ending its session must leave no device in use.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { BACKGROUND_FAILED_MESSAGE } from '@/components/backgrounds/backgroundChoice'
import { wait } from '@/lib/async/wait'
import { createLiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { collectToasts } from '@/lib/testing/collectToasts'
import { mergeTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import { runPreview } from '@/realtime/local-media/devices/previews'
import { applyCameraEffects } from '@/realtime/local-media/effects/cameraEffects'
import {
  createFakeClient,
  createFakeTrack,
  type FakeCapture,
  type FakeTrack,
  hang,
  plugInDevices,
} from '@/realtime/local-media/testing/fakeDevices'
import type { MediaEngine, MicrophoneOptions } from '@/realtime/media/MediaEngine'
import { DEFAULT_STUDIO_DEVICE_SETTINGS } from '@/realtime/settings/studioSettings'
import { updateStudioSettings } from '@/realtime/settings/studioSettingsStore'
// A session loads this module later; the test needs it at once.
import '../care'
import { createEngine, toEngineInputs } from '../core/createEngine'
import { installDevices } from './installDevices'

// Vitest hoists this call above the imports, so the camera code that installDevices brings in gets
// the mock too.
vi.mock('@/realtime/local-media/effects/cameraEffects')

/**
 * Also lets promise callbacks run, so pass() without a time is enough to settle work that waits
 * for no timer.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const refusal = (name: string) => new DOMException('No.', name)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(logger, 'warn').mockImplementation(() => {})
  // The reset also drops results queued with mockResolvedValueOnce. The case that stays dark
  // queues three and uses two; the third would otherwise be the first result of the next test.
  vi.mocked(applyCameraEffects).mockReset().mockResolvedValue({ warning: '' })
  sessionStorage.clear()
  // The settings store is shared by the tests here, and several change it, for example by turning
  // echoCancellation off.
  updateStudioSettings(DEFAULT_STUDIO_DEVICE_SETTINGS)
})
afterEach(() => void vi.useRealTimers())

/**
 * Its `on` is the `set` of a Map, bound because that method needs its own map as `this`. A
 * listener is therefore stored under its event name, a later one for the same event replaces it,
 * and a test fires it with listeners.get(name).
 */
function createDenoiser() {
  const listeners = new Map<string, () => void>()
  const calls = {
    enable: vi.fn(),
    setMode: vi.fn(),
    setLevel: vi.fn(),
    setLatency: vi.fn(),
    destroy: vi.fn(),
  }
  return {
    ...calls,
    enabled: true,
    pipe: vi.fn(),
    unpipe: vi.fn(),
    on: listeners.set.bind(listeners),
    listeners,
  }
}

/** A joined session whose devices have not been asked for yet. */
function startSession() {
  const devices = plugInDevices()
  const client = createFakeClient()
  const denoisers: ReturnType<typeof createDenoiser>[] = []
  const inputs = createLiveRecord(
    toEngineInputs({ enabled: true, channelName: 'room', appId: 'app', mode: 'live' }),
  )
  const engine = createEngine(inputs)
  installDevices(engine)
  engine.client = client
  engine.media = {
    createMicrophoneAudioTrack: async (options: MicrophoneOptions) =>
      createFakeTrack('audio', await devices.open('mic', options.microphoneId), options),
    createCameraVideoTrack: async () => createFakeTrack('video', await devices.open('cam')),
    createCustomVideoTrack: (wrap: { mediaStreamTrack: FakeCapture }) =>
      createFakeTrack('video', wrap.mediaStreamTrack),
    loadNoiseSuppression: async () => ({
      checkCompatibility: () => true,
      // push returns the new length, so length - 1 is the processor just added: the first call
      // returns denoisers[0]. The length of the list thus tells how many processors were created.
      createProcessor: () => denoisers[denoisers.push(createDenoiser()) - 1],
    }),
    registerExtensions: vi.fn(),
    setParameter: vi.fn(),
  } as unknown as MediaEngine
  // Both wishes are set before `joined` is patched, because that patch starts the stay, and
  // installDevices then releases the prejoin microphone if none is wanted.
  engine.microphone.setWish(true)
  engine.camera.setWish(true)
  engine.life.isJoined = true
  engine.state.patch({ joined: true })
  // Ending with 'left' releases both slots and the prejoin devices, and patching `joined` ends the
  // stay. A capture that some path forgot to close fails the test here, even if its own
  // expectations held.
  onTestFinished(() => {
    engine.events.sessionEnded.emit('left', () => {})
    engine.state.patch({ joined: false })
    expect(devices.inUse()).toEqual([])
  })

  // A track counts as sent when the client lists it and its capture is both enabled and live. A
  // published microphone whose capture is disabled is therefore not heard. The result holds device
  // labels such as 'mic-1'.
  const sent = (kind: string) =>
    (client.localTracks as FakeTrack[])
      .filter(
        ({ trackMediaType, capture }) =>
          trackMediaType === kind && capture.enabled && capture.readyState === 'live',
      )
      .map(({ capture }) => capture.label)
  return {
    ...engine.microphone.actions,
    ...engine.camera.actions,
    devices,
    client,
    inputs,
    denoisers,
    state: engine.state.get,
    // Reads the track at each call, since a replaced capture puts a new object in engine.tracks.
    // Keep the result in a variable to compare the track before and after a step.
    microphone: () => engine.tracks.audioTrack as FakeTrack,
    camera: () => engine.tracks.videoTrack as FakeTrack,
    heard: () => sent('audio'),
    seen: () => sent('video'),
    // joinStarting clears the shown issues and makes a missing microphone wanted again, so it has
    // to come before the reconcile that opens the devices.
    async joinsAgain() {
      engine.events.joinStarting.emit()
      void engine.reconcileLocalPublish('join')
      await pass(300)
    },
    // The reconcile is not awaited: with a device that opens slowly it would wait for a timer that
    // moves only in the pass after it.
    async reconcile(thenMs = 0) {
      void engine.reconcileLocalPublish('interval')
      await pass(thenMs)
    },
  }
}

async function startOnAir() {
  const session = startSession()
  await session.reconcile()
  expect([session.heard(), session.seen()]).toEqual([['mic-1'], ['cam-1']])
  return session
}

describe('entering', () => {
  // The columns are the fault, the state that tells the user about it, and the title of the first
  // toast. A refused or missing camera is told through the state alone, hence no title.
  it.each([
    [
      'refused',
      () => Promise.reject(refusal('NotAllowedError')),
      { cameraPermissionDenied: true },
      undefined,
    ],
    [
      'missing',
      () => Promise.reject(refusal('NotFoundError')),
      { captureDeviceIssue: { state: 'unavailable' } },
      undefined,
    ],
    ['busy', () => Promise.reject(refusal('NotReadableError')), {}, 'Your camera is in use'],
    ['hanging', hang, {}, 'Your camera is not responding'],
  ])('with a %s camera one is heard at once and told why', async (_name, fault, shown, title) => {
    const toasts = collectToasts()
    const session = startSession()
    session.devices.beforeOpen.mockImplementation(async (kind) => (kind === 'cam' ? fault() : undefined))
    await session.reconcile()
    expect(session.heard()).toEqual(['mic-1'])
    // The microphone was heard above without any time passing, so it did not wait for the camera.
    // These 11 seconds are for the hanging camera, which must have been given up by then, with
    // cameraStarting back to false.
    await pass(11_000)
    expect(session.state()).toMatchObject({ isCameraOn: false, cameraStarting: false, ...shown })
    expect(toasts.titles()[0]).toBe(title)
  })

  it('shows a refused microphone as muted, and opens it at the retry', async () => {
    const session = startSession()
    session.devices.beforeOpen.mockRejectedValue(refusal('NotAllowedError'))
    await session.reconcile()
    expect(session.state()).toMatchObject({ microphoneMutedByUser: true, micPermissionDenied: true })
    session.devices.beforeOpen.mockReset()
    // The microphone could open now, but a routine reconcile must leave it closed: its user is
    // shown as muted and is heard again only after asking for the retry.
    await session.reconcile()
    expect(session.heard()).toEqual([])
    await session.retryMicPermissionDenied()
    expect([session.heard(), session.state().microphoneMutedByUser]).toEqual([['mic-1'], false])
  })

  it('sends no camera before its background runs', async () => {
    const session = startSession()
    const choice = { mode: 'color', color: '#334155' } as never
    vi.mocked(applyCameraEffects).mockImplementation(async () => (await wait(2_000), { warning: '' }))
    session.inputs.patch({ background: { choice: null, ready: false, revision: 0 } })
    await session.reconcile(3_000)
    // The camera has been held back for 3 seconds because the choice was not ready. The 2,000 ms
    // of the effect count from here: after 1,999 the camera is unseen and pending, and 1 ms later
    // it is seen.
    session.inputs.patch({ background: { choice, ready: true, revision: 0 } })
    await pass(1_999)
    expect([session.seen(), session.state().backgroundStatus.pending]).toEqual([[], true])
    await pass(1)
    expect(session.seen()).toEqual(['cam-1'])
    expect(applyCameraEffects).toHaveBeenCalledExactlyOnceWith(session.camera(), choice, expect.anything())
  })
})

describe('a camera whose background did not start', () => {
  const failed = { warning: 'Dark.', dark: true, reason: BACKGROUND_FAILED_MESSAGE } as const
  // Each row gives the queued results, the error that remains and the number of tries. In the
  // first, the second try falls through to the default result without a warning. In the second, a
  // third result is queued but must stay unused. In the last, a reason other than
  // BACKGROUND_FAILED_MESSAGE allows no second try.
  it.each([
    ['is seen again after one more try', [failed], '', 2],
    ['stays dark when that fails, too', [failed, failed, failed], 'Dark.', 2],
    ['is not tried again where none can run', [{ ...failed, reason: 'No graphics.' }], 'Dark.', 1],
  ])('%s', async (_name, results, error, tries) => {
    for (const result of results) vi.mocked(applyCameraEffects).mockResolvedValueOnce(result)
    const session = startSession()
    await session.reconcile()
    expect(session.state().backgroundStatus.error).toBe('Dark.')
    await pass(20_000)
    expect(session.state().backgroundStatus).toEqual({ pending: false, error })
    expect(applyCameraEffects).toHaveBeenCalledTimes(tries)
  })
})

describe('nobody shown as muted is heard', () => {
  it.each([
    ['fails', () => Promise.reject(new Error('No.'))],
    ['hangs', hang],
  ])('when the mute %s', async (_name, fault) => {
    const session = await startOnAir()
    session.microphone().setMuted.mockImplementation(fault)
    void session.toggleMute()
    // Checked before any timer or promise can run: the capture has to be silenced within the call
    // itself, not once setMuted has settled, because here it fails or hangs.
    expect([session.state().microphoneMutedByUser, session.heard()]).toEqual([true, []])
    await pass(3_000)
    // A microphone that could not be muted properly is closed altogether, so the unmute below has
    // to open a new one.
    expect(session.devices.inUse()).toEqual(['cam-1'])
    await session.unmuteMicrophone()
    expect(session.heard()).toEqual(['mic-1'])
  })

  it('when the connection is down; the others are told once it is back', async () => {
    const session = await startOnAir()
    session.client.moveTo('RECONNECTING')
    void session.toggleMute()
    await pass(3_000)
    expect([session.heard(), session.state().error]).toEqual([[], expect.stringContaining('re-established')])
    session.client.moveTo('CONNECTED')
    // While the connection was down the capture was silent, but the error stayed up. This
    // reconcile mutes the track itself and clears the error.
    await session.reconcile()
    expect([session.microphone().muted, session.state().error]).toEqual([true, null])
  })

  it('when the microphone is exchanged meanwhile', async () => {
    const session = await startOnAir()
    session.devices.beforeOpen.mockImplementationOnce(() => wait(500))
    // Keeps the fake's own publishing, so that the wrapper below can note whether the capture was
    // enabled at the moment of publishing and still have the client list the track.
    const publish = session.client.publish.getMockImplementation()
    const wasAudible: boolean[] = []
    session.client.publish.mockImplementation(async (track) => {
      wasAudible.push((track as FakeTrack).capture.enabled)
      await publish?.(track)
    })
    // mic-2 takes 500 ms to open and the mute comes after 100, so the new track is published when
    // the user is already muted. Unplugging mic-2 then brings mic-1 back, which is a second
    // publish. Both must start silent, which gives [false, false].
    void session.changeMicrophone('mic-2')
    await pass(100)
    void session.toggleMute()
    await pass(400)
    session.devices.unplug('mic-2')
    await pass(300)
    expect([wasAudible, session.heard()]).toEqual([[false, false], []])
    await session.toggleMute()
    expect(session.heard()).toEqual(['mic-1'])
  })

  it.each([
    ['a working', []],
    ['an unplugged', ['mic-1', 'mic-2']],
  ])('when they join the audience with %s microphone', async (_name, lost) => {
    const session = await startOnAir()
    for (const id of lost) session.devices.unplug(id)
    await pass(300)
    // The devices must be closed as soon as the role changes, without waiting for a timer. An
    // unplugged microphone has no track to close, but it is still missed, so it must be given up
    // too; otherwise plugging it in after the return to host would put the user on air.
    session.inputs.patch({ role: 'audience' })
    expect(session.devices.inUse()).toEqual([])
    session.inputs.patch({ role: 'host' })
    for (const id of lost) session.devices.plug(id)
    await pass(300)
    await session.reconcile()
    expect(session.state()).toMatchObject({ microphoneMutedByUser: true, isCameraOn: false })
    expect(session.devices.inUse()).toEqual([])
  })
})

describe('the latest wish holds', () => {
  it.each([1, 2, 3, 4])('after %i quick presses on slow devices', async (presses) => {
    const session = await startOnAir()
    await Promise.all([session.forceMute(), session.forceDisableCamera()])
    session.devices.beforeOpen.mockImplementation(() => wait(1_000))
    for (let press = 0; press < presses; press++) {
      void session.toggleCamera()
      void session.toggleMute()
      // Only the first press gets time to begin opening. The others follow in one go while that
      // open, which takes 1,000 ms, is still under way.
      if (press === 0) await pass(100)
    }
    await pass(2_000)
    // Both devices start switched off, so an odd number of presses ends with them on: 3 presses
    // mean on, off, on. Sorted device ids and seen before heard give the same order, so one list
    // serves both checks.
    const expected = presses % 2 ? ['cam-1', 'mic-1'] : []
    expect([session.devices.inUse().toSorted(), [...session.seen(), ...session.heard()]]).toEqual([
      expected,
      expected,
    ])
    expect(session.state()).toMatchObject({
      isCameraOn: presses % 2 === 1,
      cameraStarting: false,
      microphonePendingOn: false,
    })
  })

  it('for a device chosen while the connection is down', async () => {
    const session = await startOnAir()
    session.client.moveTo('RECONNECTING')
    // Time stands still during this await, so both calls must return without waiting for the
    // connection. The choice is kept, and the reconcile after the reconnect opens the new devices
    // and closes the old.
    await Promise.all([session.changeMicrophone('mic-2'), session.changeCamera('cam-2')])
    session.client.moveTo('CONNECTED')
    await session.reconcile()
    expect(session.devices.inUse().toSorted()).toEqual(['cam-2', 'mic-2'])
    expect([session.heard(), session.seen()]).toEqual([['mic-2'], ['cam-2']])
  })

  it('but a device that does not open leaves the old one running', async () => {
    const toasts = collectToasts()
    const session = await startOnAir()
    // Every open is refused from here on, mic-1 and cam-1 included. If they are still sent
    // afterwards, they were kept running and not closed and reopened.
    session.devices.beforeOpen.mockRejectedValue(refusal('NotReadableError'))
    void session.changeMicrophone('mic-2')
    void session.changeCamera('cam-2')
    await pass(1_000)
    expect([session.heard(), session.seen(), session.state().isCameraOn]).toEqual([
      ['mic-1'],
      ['cam-1'],
      true,
    ])
    expect(toasts.shown).toHaveLength(2)
  })
})

describe('recovery', () => {
  // With false, the device vanishes from the list while its capture stays live, so the loss has to
  // be noticed without the capture ending.
  it.each([true, false])(
    'takes another device for an unplugged one (its capture ends: %s)',
    async (endsCapture) => {
      const session = await startOnAir()
      await Promise.all([session.changeMicrophone('mic-2'), session.changeCamera('cam-2')])
      for (const id of ['mic-2', 'cam-2']) session.devices.unplug(id, { endsCapture })
      await pass(300)
      expect([session.heard(), session.seen()]).toEqual([['mic-1'], ['cam-1']])
      expect(session.state()).toMatchObject({
        micTrackDied: false,
        cameraTrackDied: false,
        captureDeviceIssue: { state: 'fallback' },
      })
      // The issue remembers cam-2 as the wanted device while cam-1 stands in for it. The retry
      // therefore reports it as still missing, and switches back once it is plugged in.
      expect(await session.retryCaptureDevice('camera')).toBe('still-missing')
      session.devices.plug('cam-2')
      expect([await session.retryCaptureDevice('camera'), session.seen()]).toEqual([undefined, ['cam-2']])
    },
  )

  it('misses neither a headset that was only followed nor, once the camera is off, a camera', async () => {
    const session = await startOnAir()
    mergeTabDevices({ microphone: 'mic-2', microphoneFollowed: 'mic-2' })
    await Promise.all([session.changeMicrophone('mic-2'), session.changeCamera('cam-2')])
    for (const id of ['mic-2', 'cam-2']) session.devices.unplug(id)
    await pass(300)
    // CaptureIssues shows the microphone's issue before the camera's, so seeing the camera here
    // means that the followed headset left no open issue.
    expect(session.state().captureDeviceIssue).toMatchObject({ kind: 'camera', state: 'fallback' })
    await session.toggleCamera()
    expect(session.state().captureDeviceIssue).toBeNull()
  })

  it('brings the only camera back when it is plugged in again', async () => {
    const session = await startOnAir()
    // cam-2 goes first, so that cam-1 has nothing to fall back on when it goes.
    for (const id of ['cam-2', 'cam-1']) session.devices.unplug(id)
    await pass(2_000)
    expect(session.state()).toMatchObject({ isCameraOn: false, cameraTrackDied: true })
    session.devices.plug('cam-1')
    await pass(300)
    expect(session.seen()).toEqual(['cam-1'])
  })

  it('opens a camera that was not there as soon as it is plugged in, unless it was switched off since', async () => {
    const session = await startOnAir()
    // Needs the camera to be on at the start: the first toggle turns it off, and the second asks
    // for it when none is plugged in.
    const isMissed = async () => {
      await session.toggleCamera()
      for (const id of ['cam-2', 'cam-1']) session.devices.unplug(id)
      await pass(300)
      await session.toggleCamera()
      await pass(300)
      expect(session.state()).toMatchObject({
        isCameraOn: false,
        captureDeviceIssue: { kind: 'camera', state: 'unavailable' },
      })
    }
    const isSeenOncePluggedIn = async () => {
      session.devices.plug('cam-1')
      await pass(300)
      return session.seen().length > 0
    }
    await isMissed()
    expect(await isSeenOncePluggedIn()).toBe(true)
    expect(session.state().captureDeviceIssue).toBeNull()
    await isMissed()
    // Dismissing the notice counts as going on without the camera, just as switching it off does
    // below. After either, plugging it in must not put the user on camera.
    session.dismissCaptureDeviceIssue()
    expect(await isSeenOncePluggedIn()).toBe(false)
    // Turns the camera on again, since isMissed begins with a toggle that has to switch it off.
    await session.toggleCamera()
    await isMissed()
    await session.forceDisableCamera()
    expect(await isSeenOncePluggedIn()).toBe(false)
  })

  it('brings the only microphone back when it is plugged in again, unless its user has gone on without it', async () => {
    const session = await startOnAir()
    const losesIt = async () => {
      for (const id of ['mic-2', 'mic-1']) session.devices.unplug(id)
      await pass(2_000)
      expect(session.state()).toMatchObject({
        microphoneMutedByUser: true,
        captureDeviceIssue: { kind: 'microphone', state: 'unavailable' },
      })
    }
    await losesIt()
    session.devices.plug('mic-1')
    await pass(300)
    expect(session.heard()).toEqual(['mic-1'])
    expect(session.state()).toMatchObject({ microphoneMutedByUser: false, captureDeviceIssue: null })

    await losesIt()
    // A join clears the issue, so finding it again below proves that the missing microphone was
    // tried anew. After a mute or a dismissal, the same join must not bring it back.
    await session.joinsAgain()
    expect(session.state().captureDeviceIssue).toMatchObject({ kind: 'microphone', state: 'unavailable' })
    session.devices.plug('mic-1')
    await pass(300)
    expect(session.heard()).toEqual(['mic-1'])

    const goOnWithout = [
      async () => session.toggleMute({ muted: true }),
      async () => session.dismissCaptureDeviceIssue(),
    ]
    for (const goOn of goOnWithout) {
      await losesIt()
      await goOn()
      await session.joinsAgain()
      session.devices.plug('mic-1')
      await pass(300)
      expect([session.heard(), session.devices.inUse()]).toEqual([[], ['cam-1']])
      // Shows that the user can still turn the microphone on, and puts it back on air for the next
      // round, whose losesIt needs one to lose.
      await session.toggleMute({ muted: false })
      expect(session.heard()).toEqual(['mic-1'])
    }
  })

  it.each([
    ['12 s, and is heard after all', 12_000, ['mic-1']],
    ['40 s, and stays muted', 40_000, []],
  ])('says that a microphone does not respond which takes %s', async (_name, ms, heard) => {
    const toasts = collectToasts()
    const session = startSession()
    session.devices.beforeOpen.mockImplementation((kind) => (kind === 'mic' ? wait(ms) : Promise.resolve()))
    await session.reconcile(11_000)
    expect(session.state().microphoneMutedByUser).toBe(true)
    expect(toasts.titles()[0]).toBe('Your microphone is not responding')
    // The open under way keeps its wait; the reset affects later ones. With 11 seconds gone, the
    // next pass ends at 23 or 51 seconds, well after the device opened at 12 or 40. The first is
    // still taken, the second comes too late.
    session.devices.beforeOpen.mockReset()
    await pass(ms)
    expect([session.heard(), session.state().microphoneMutedByUser]).toEqual([heard, heard.length === 0])
  })

  it('opens no second microphone until the network has let go of the first', async () => {
    const session = await startOnAir()
    const unpublish = session.client.unpublish.getMockImplementation()
    // Holds back the first unpublish for 7 seconds. After 5, no microphone may be open and the
    // state says that it is being restored; the reconcile covers the other 2, and then mic-2 is
    // taken.
    session.client.unpublish.mockImplementationOnce(async (track) => (await wait(7_000), unpublish?.(track)))
    session.devices.unplug('mic-1')
    await pass(5_000)
    expect([session.devices.inUse(), session.state().micRestoring]).toEqual([['cam-1'], true])
    await session.reconcile(2_000)
    expect([session.heard(), session.state().micRestoring]).toEqual([['mic-2'], false])
  })

  it('gives up on a silent microphone after three new captures', async () => {
    updateStudioSettings({ noiseSuppression: false })
    const session = await startOnAir()
    Object.assign(session.client, { getLocalAudioStats: () => ({ sendVolumeLevel: 0 }) })
    await pass(10 * 60_000)
    // Four opens are the one from startOnAir and the three new captures. Ten minutes leave ample
    // time for a fifth, which must not come.
    expect(session.devices.beforeOpen.mock.calls.filter(([kind]) => kind === 'mic')).toHaveLength(4)
    expect(session.state().micSilenceFailed).toBe(true)
    Object.assign(session.client, { getLocalAudioStats: () => ({ sendVolumeLevel: 9 }) })
    await pass(2_000)
    expect(session.state()).toMatchObject({ micSilenceFailed: false, micRecoveryProven: true })
  })

  it.each(['muted', 'moved to the audience and back', null])(
    'gives the microphone to a phone call, and takes it back unless its owner was %s',
    async (meanwhile) => {
      const session = await startOnAir()
      await session.setExternalAudioFocusInterrupted(true)
      // Unmuting during the call must open nothing and tell the user why. It still leaves the
      // microphone wanted, so that it comes back afterwards.
      await session.toggleMute({ muted: false })
      expect([session.devices.inUse(), session.state().error]).toEqual([
        ['cam-1'],
        expect.stringContaining('phone call'),
      ])
      // Either event means that the user is muted once the call ends, even though the permission
      // is back by then. The action below then returns false and nothing is opened.
      if (meanwhile === 'muted') await session.forceMute()
      else if (meanwhile)
        for (const microphoneAllowed of [false, true]) session.inputs.patch({ microphoneAllowed })
      expect(await session.setExternalAudioFocusInterrupted(false)).toBe(!meanwhile)
      expect(session.heard()).toEqual(meanwhile ? [] : ['mic-1'])
    },
  )

  it('opens the microphone anew after the system had muted it', async () => {
    const session = await startOnAir()
    const before = session.microphone()
    // While the system mutes it, the same track stays in place for these 3 seconds. Once the mute
    // is lifted a new one must replace it, so the comparison with `before` equals isMuted in both
    // rounds.
    for (const isMuted of [true, false]) {
      session.devices.muteBySystem('mic-1', isMuted)
      await pass(3_000)
      expect(session.microphone() === before).toBe(isMuted)
    }
    expect(session.heard()).toEqual(['mic-1'])
  })

  it('opens it only once more while a computer has it muted', async () => {
    const session = await startOnAir()
    // Forgets the opening from startOnAir, so that the single call expected below is the one
    // reopening within five minutes of mute.
    session.devices.beforeOpen.mockClear()
    session.devices.muteBySystem('mic-1', true)
    await pass(300_000)
    expect(session.devices.beforeOpen).toHaveBeenCalledOnce()
  })
})

describe('settings', () => {
  it('reach the running tracks, and reopen the microphone only where the browser needs it', async () => {
    const session = await startOnAir()
    const first = session.microphone()
    updateStudioSettings({ inputVolume: 60, noiseSuppressionLevel: 'aggressive', cameraResolution: '480p' })
    await pass()
    expect(session.microphone().setVolume).toHaveBeenLastCalledWith(60)
    expect(session.denoisers[0]?.setLevel).toHaveBeenLastCalledWith('AGGRESSIVE')
    expect(session.camera().setEncoderConfiguration).toHaveBeenLastCalledWith(
      expect.objectContaining({ width: 854 }),
    )
    // Volume, denoiser level and resolution are applied to running tracks. Echo cancellation below
    // needs a new capture, which brings a second denoiser and must be given the volume of 60
    // again.
    expect(session.microphone()).toBe(first)

    updateStudioSettings({ echoCancellation: false })
    expect(await session.refreshAudioProcessing()).toBe(true)
    expect([session.microphone().options.AEC, session.denoisers.length]).toEqual([false, 2])
    expect(session.microphone().setVolume).toHaveBeenLastCalledWith(60)
  })

  it('opens a microphone only while nothing else on the page has it', async () => {
    const session = await startOnAir()
    const meter = { isOpen: false }
    onTestFinished(
      runPreview('microphone', async (signal) => {
        meter.isOpen = true
        signal.addEventListener('abort', () => (meter.isOpen = false))
      }),
    )
    const open: unknown[] = []
    // Each opening notes whether the meter is open, followed by any microphone still heard. A lone
    // false per opening therefore means that the preview had stopped and the old microphone was
    // silent; the preview resumes afterwards.
    session.devices.beforeOpen.mockImplementation(async () => open.push(meter.isOpen, ...session.heard()))
    updateStudioSettings({ originalSound: true })
    expect([await session.refreshAudioProcessing(), open, meter.isOpen]).toEqual([true, [false], true])
    await session.changeMicrophone('mic-1', { force: true })
    expect([session.heard(), open]).toEqual([['mic-1'], [false, false]])
  })

  it('opens the microphone anew on request, and tells when the browser processes it otherwise', async () => {
    const session = await startOnAir()
    const before = session.microphone()
    expect([await session.refreshAudioProcessing(), session.microphone()]).toEqual([true, before])
    expect(await session.refreshAudioProcessing({ anew: true })).toBe(true)
    expect(session.microphone()).not.toBe(before)
    session.microphone().capture.settings.echoCancellation = false
    // The second call starts before the first has settled, and both have to report success.
    const [refreshed, repeated] = [session.refreshAudioProcessing(), session.refreshAudioProcessing()]
    expect([await refreshed, await repeated]).toEqual([true, true])
  })

  it.each([
    ['from the first capture on', true, 1],
    ['once its name is known', false, 2],
  ])("leave a Bluetooth headset's noise to the browser, %s", async (_, isNamed, openings) => {
    const session = await startOnAir()
    session.devices.plug('mic-AirPods')
    // Without a device list the headset's name is unknown until it has been opened once. It is
    // then closed and opened again with the browser's noise suppression, hence two openings
    // instead of one.
    if (!isNamed) navigator.mediaDevices.enumerateDevices = async () => []
    const inUse: string[][] = []
    session.devices.beforeOpen.mockImplementation(async () => inUse.push(session.devices.inUse()))
    await session.changeMicrophone('mic-AirPods')
    expect([session.heard(), session.microphone().options.ANS, session.denoisers.length]).toEqual([
      ['mic-AirPods'],
      true,
      1,
    ])
    // The same microphone is never opened twice at a time: the browser would reuse the old
    // processing.
    expect([inUse.length, inUse.flat().includes('mic-AirPods')]).toEqual([openings, false])
  })

  it("an overloaded denoiser gives way to the browser's suppression", async () => {
    const session = await startOnAir()
    expect(session.microphone().options.ANS).toBe(false)
    // The reports come in one go, without time to react in between. The microphone must end up
    // with the browser's suppression on, still be heard, and get no second denoiser.
    for (let count = 0; count < 4; count++) session.denoisers[0]?.listeners.get('overload')?.()
    await pass()
    expect([session.microphone().options.ANS, session.heard(), session.denoisers.length]).toEqual([
      true,
      ['mic-1'],
      1,
    ])
  })
})
