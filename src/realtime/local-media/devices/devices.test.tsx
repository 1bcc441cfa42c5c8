/*
 * Checks the device rules from label to route: how names are classified, which microphone is
 * picked or left alone, when a lost headset is announced, how permission is asked for, and who
 * owns a camera held before joining. Most cases build plain entries with the fake device helpers
 * and compare one returned value. The tests about waiting replace the clock, and the cleanup after
 * each test restores it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { buildAudioRouteOptions, resolveActiveAudioRoute, shouldPreferBluetoothRoute } from './audioRoutes'
import { classifyAudioDeviceLabel } from './deviceLabels'
import { enumerateDevicesWithProbe } from './enumerateDevices'
import { createHeadsetLossWatcher } from './headsetNotices'
import { rememberMicrophoneChoice } from './memory/deviceMemory'
import {
  pickPhoneMicrophoneId,
  resolveMicrophoneSelection,
  type MicrophoneChoiceFacts,
} from './microphoneChoice'
import { holdPrejoinCameraTrack, PREJOIN_RELEASED_EVENT, takePrejoinCameraTrack } from './prejoinHandOff'
import { camera, FakeCapture, fakeDevices, microphone, speaker } from './testing/fakeDevices'

const builtIn = microphone('built-in', 'Built-in Microphone')
const buds = microphone('buds', 'Galaxy Buds')
const lent = microphone('lent', 'Ada’s iPhone Microphone')
const earpiece = microphone('earpiece', 'Headset earpiece')
const speakerphone = microphone('speakerphone', 'Speakerphone')

// Runs after failures as well. A remembered microphone or a frozen clock would otherwise leak into
// the next test.
afterEach(() => {
  localStorage.clear()
  vi.useRealTimers()
})

// The first matching pattern wins, so the order of the patterns is under test: "BT speaker" is
// Bluetooth before it is a speaker, and "USB Microphone" counts as built-in because "microphone"
// contains "phone".
test.each([
  ['Car Audio Bluetooth', 'carplay'],
  ['AirPods Pro', 'airpods'],
  ['BT speaker', 'bluetooth'],
  ['Headset Earpiece', 'headphones'],
  ['Speakerphone', 'speaker'],
  ['USB Microphone', 'built-in'],
  ['Line In', 'other'],
  [' ', 'unknown'],
])('"%s" is %s', (label, kind) => expect(classifyAudioDeviceLabel(label)).toBe(kind))

// "Default - Galaxy Buds" loses its prefix and then matches the label of `buds`. A bare "Default"
// names nothing, so the alias itself is kept.
test.each([
  ['the device behind it', [microphone('default', 'Default - Galaxy Buds'), builtIn, buds], 'buds'],
  ['itself when nothing stands behind it', [microphone('default', 'Default'), builtIn], 'default'],
  ['never a lent microphone', [microphone('default', `Default - ${lent.label}`), lent, builtIn], 'built-in'],
])('the system default is %s', (_case, devices, id) => expect(pickPhoneMicrophoneId(devices)).toBe(id))

/**
 * An expected empty id means that the current microphone stays. The headset rows differ in what is
 * known: `buds` wins when it connected in this session or was never seen, but not when it is
 * merely an old acquaintance.
 */
const onAndroid = { devices: [earpiece, speakerphone], preferSpeakerphoneOverEarpiece: true }
test.each<[string, MicrophoneChoiceFacts, string]>([
  [
    'a headset just connected',
    {
      devices: [builtIn, buds],
      preferredId: 'built-in',
      knownInputIds: ['buds'],
      connectedThisSession: new Set(['buds']),
    },
    'buds',
  ],
  [
    'a headset never seen',
    { devices: [builtIn, buds], preferredId: 'built-in', knownInputIds: ['built-in'] },
    'buds',
  ],
  [
    'a headset passed over before',
    { devices: [builtIn, buds], preferredId: 'built-in', knownInputIds: ['buds'] },
    '',
  ],
  ['the earpiece, unchosen', onAndroid, 'speakerphone'],
  ['the earpiece, chosen', { ...onAndroid, preferredId: 'earpiece', knownInputIds: ['speakerphone'] }, ''],
])('moving unasked: %s', (_case, facts, id) => expect(resolveMicrophoneSelection(facts)).toBe(id))

test('a microphone chosen by hand on a computer holds against every headset', () => {
  // The facts below carry no `preferredId`, so the remembered choice alone has to withstand an
  // arrival that wins in the first row of the table above.
  rememberMicrophoneChoice('built-in', [builtIn])
  expect(
    resolveMicrophoneSelection({ devices: [builtIn, buds], connectedThisSession: new Set(['buds']) }),
  ).toBe('')
})

test('routes: nothing is told without labels, and a wired choice by hand ends the wish for Bluetooth', () => {
  // `null` means that no label allowed a judgement, which differs from the decided `false` further
  // down.
  expect(shouldPreferBluetoothRoute({ audioInputs: [microphone('a', '')] })).toBeNull()
  const wired = {
    audioInputs: [buds],
    audioOutputs: [speaker('jack', 'Wired headphones')],
    selectedOutputId: 'jack',
    manualNonBluetooth: true,
  }
  // The selected output decides the route, although the one listed input is a Bluetooth headset.
  expect([resolveActiveAudioRoute(wired), shouldPreferBluetoothRoute(wired)]).toEqual(['wired', false])
  // The earpiece gets no option of its own: the speakerphone stands for the phone, followed by the
  // headset.
  expect(buildAudioRouteOptions([earpiece, speakerphone, buds], 'buds')).toMatchObject({
    selectedKey: 'headset',
    options: [{ deviceId: 'speakerphone' }, { deviceId: 'buds' }],
  })
})

test('a headset is announced as lost only when it stays away', () => {
  vi.useFakeTimers()
  // The watcher reads this variable when its hold ends, so assigning a new list later imitates a
  // change in the browser.
  let inputs = [builtIn, buds]
  const announce = vi.fn()
  const watcher = createHeadsetLossWatcher({
    getInputs: () => inputs,
    getSelectedId: () => 'built-in',
    announce,
  })
  // First hold: `buds` is noted as missing but is listed again when the 2000 ms are over, so
  // nothing is announced.
  watcher.note([buds])
  vi.advanceTimersByTime(2000)
  inputs = [builtIn]
  // Second hold: both headsets are still absent at its end, yet one announcement follows, for the
  // first one noted. The phone is named as the current route because `built-in` is selected.
  watcher.note([buds, microphone('pods', 'AirPods')])
  vi.advanceTimersByTime(2000)
  expect(announce.mock.calls).toEqual([[{ name: 'Galaxy Buds', nowOn: 'phone' }]])
})

test('two listings share one question, and a refusal is not followed by another', async () => {
  const browser = fakeDevices(microphone('mic', ''), camera('cam', ''))
  browser.failures.set('mic', 'NotAllowedError')
  // Blank labels make both calls probe. They want the same kinds and so share one running probe,
  // and the refusal of the combined request stops the separate tries for audio and video.
  await Promise.all([enumerateDevicesWithProbe(), enumerateDevicesWithProbe()])
  expect(browser.getUserMedia).toHaveBeenCalledOnce()
})

test('a held camera is taken once, and let go when another is wanted or nobody comes', () => {
  vi.useFakeTimers()
  const hold = () => {
    const track = new FakeCapture(camera('front')) as unknown as MediaStreamTrack
    holdPrejoinCameraTrack(track)
    return track
  }
  const taken = hold()
  // Array items are evaluated in order: the first call takes the track, so the second finds
  // nothing, even without asking for a certain camera.
  expect([takePrejoinCameraTrack('front'), takePrejoinCameraTrack()]).toEqual([taken, null])
  const other = hold()
  const onReleased = vi.fn()
  other.addEventListener(PREJOIN_RELEASED_EVENT, onReleased)
  // Asking for a different camera gives up the held one: the caller gets `null`, the track
  // announces its release and it ends.
  expect(takePrejoinCameraTrack('back')).toBeNull()
  expect(onReleased).toHaveBeenCalledOnce()
  const forgotten = hold()
  vi.advanceTimersByTime(60_000)
  // `taken` outlives the full minute because whoever takes a track also takes over stopping it.
  // The other two were never handed over.
  expect([taken, other, forgotten].map(({ readyState }) => readyState)).toEqual(['live', 'ended', 'ended'])
})
