/*
 * Drives the picker with fake devices, a fake server and a session made of two mocks, and checks
 * which devices it shows, which switches it asks of the session and what it stores. Tests plug or
 * unplug something, let the listing settle and then look at the state and the mocks. The tab's
 * record has to be written before the start, since the picker reads it only at its first listing.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import { fakeApi } from '@/lib/testing/fakeApi'
import { cameraChanges } from '../cameraChanges'
import type { DeviceEntry } from '../deviceEntries'
import { readAccountDevices, saveAccountDevices } from '../memory/accountDevices'
import { readTabDevices, writeTabDevices } from '../memory/deviceMemory'
import { camera, fakeDevices, microphone } from '../testing/fakeDevices'
import { DevicePicker, type DevicePickerOptions } from './DevicePicker'

// Pins and known microphones lie in the local storage, the tab's record in the session storage.
// Left behind, they would steer the next test's first choice.
afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

/**
 * Gives the listing that a start or a plug sets off time to finish.
 */
const settle = () => wait(0)

/**
 * The account names usb and desk, and both are plugged in, so a plain start selects them without
 * telling the session anything. The mocks' calls then come from the test's own steps.
 */
async function startPicker(options: Partial<DevicePickerOptions> = {}, more: DeviceEntry[] = []) {
  const plugged = [microphone('laptop'), microphone('usb'), camera('front'), camera('desk'), ...more]
  const browser = fakeDevices(...plugged)
  const saves = fakeApi({ '*': () => ({}) })
  const session = { changeMicrophone: vi.fn(), changeCamera: vi.fn() }
  const user = { id: crypto.randomUUID(), devicePreferences: { microphoneId: 'usb', cameraId: 'desk' } }
  const picker = new DevicePicker({ user, ...session, ...options })
  onTestFinished(picker.start())
  await settle()
  return { browser, saves, picker, ...session }
}

test('an unplugged microphone stays chosen, and is opened anew when it is back', async () => {
  const { browser, picker, changeMicrophone } = await startPicker()
  browser.unplug('usb')
  await settle()
  expect(picker.state.get().microphoneId).toBe('usb')
  browser.plug(microphone('usb'))
  await settle()
  // The selected id is usb all along. Force is what makes the session open it again after it was
  // missing from the listing before.
  expect(changeMicrophone.mock.calls).toEqual([['usb', { force: true }]])
})

test('a camera that stands in for an unplugged one is marked, and left when that is back', async () => {
  const { browser, picker, saves, changeCamera } = await startPicker()
  browser.unplug('desk')
  await settle()
  cameraChanges.emit({ liveId: 'front', isStandIn: true })
  await picker.refreshDevices()
  expect([picker.state.get().cameraId, saves, changeCamera.mock.calls]).toEqual(['front', [], []])
  browser.plug(camera('desk'))
  await settle()
  expect([picker.state.get().cameraId, changeCamera.mock.calls]).toEqual(['desk', [['desk']]])
})

test.each(['during the call', 'before the first listing'])(
  'the usual devices, plugged in %s, take over from those that stand in since the prejoin screen',
  async (when) => {
    writeTabDevices({
      camera: 'front',
      cameraFollowed: 'front',
      cameraIntended: 'webcam',
      microphone: 'laptop',
      microphoneFollowed: 'laptop',
      microphoneIntended: 'table',
    })
    const user = { id: 'ada', devicePreferences: { microphoneId: 'table', cameraId: 'webcam' } }
    const usual = [camera('webcam'), microphone('table')]
    const isEarly = when !== 'during the call'
    const started = await startPicker({ user }, isEarly ? usual : [])
    const { browser, picker, saves, changeMicrophone, changeCamera } = started
    if (!isEarly) {
      await picker.refreshDevices()
      expect(picker.state.get()).toMatchObject({ microphoneId: 'laptop', cameraId: 'front' })
      expect([...changeMicrophone.mock.calls, ...changeCamera.mock.calls]).toEqual([])
      for (const device of usual) browser.plug(device)
      await settle()
    }
    expect([changeMicrophone.mock.calls.map(([id]) => id), changeCamera.mock.calls, saves]).toEqual([
      ['table'],
      [['webcam']],
      [],
    ])
  },
)

test('a headset is followed and left again, and never reaches the account', async () => {
  const { browser, picker, saves, changeMicrophone } = await startPicker()
  browser.plug(microphone('buds', 'Galaxy Buds'))
  await settle()
  // The tab's record keeps usb beside the followed headset. The save below writes usb, although
  // buds is the microphone in use.
  expect(readTabDevices()).toMatchObject({ microphoneFollowed: 'buds', microphoneIntended: 'usb' })
  picker.selectCamera('front')
  await vi.waitFor(() => expect(saves[0]?.body).toMatchObject({ cameraId: 'front', microphoneId: 'usb' }))
  browser.unplug('buds')
  await settle()
  expect(changeMicrophone.mock.calls.map(([id]) => id)).toEqual(['buds', 'usb'])
})

test('a switch that fails shows the microphone still in use, and is not tried again unasked', async () => {
  const { picker, changeMicrophone } = await startPicker()
  picker.selectMicrophone('laptop')
  // The mock never reports back, so the test sends the session's failure event itself.
  const detail = { deviceId: 'laptop', liveDeviceId: 'usb' }
  window.dispatchEvent(new CustomEvent('halvo:microphone-switch-failed', { detail }))
  await picker.refreshDevices()
  expect(picker.state.get()).toMatchObject({
    microphoneId: 'usb',
    switchFailure: { failedDevice: { deviceId: 'laptop' } },
  })
  expect(changeMicrophone).toHaveBeenCalledOnce()
})

test('the choice of the prejoin screen holds over the profile that was loaded before it', async () => {
  // No followed fields are set, so both count as choices by hand and outrank usb and desk from the
  // profile.
  writeTabDevices({ microphone: 'laptop', camera: 'front' })
  const { picker, changeMicrophone, changeCamera } = await startPicker()
  await picker.refreshDevices()
  expect(picker.state.get()).toMatchObject({ microphoneId: 'laptop', cameraId: 'front' })
  expect([...changeMicrophone.mock.calls, ...changeCamera.mock.calls]).toEqual([])
})

test('somebody who only listens is offered no inputs', async () => {
  const { picker } = await startPicker({ speakersOnly: true })
  expect(picker.state.get()).toMatchObject({ microphones: [], cameras: [] })
})

test.each([true, false])(
  'the first listing asks for names, unless a phone makes its own call: %s',
  async (isCall) => {
    // The modules are loaded anew after the phone app is faked, so nothing they worked out earlier
    // is kept.
    vi.resetModules()
    if (isCall) enterPhoneApp('ios', { NativeMeeting: {} })
    const { getUserMedia } = fakeDevices(microphone(''))
    const { DevicePicker: Picker } = await import('./DevicePicker')
    onTestFinished(new Picker({ user: null, changeMicrophone: vi.fn(), changeCamera: vi.fn() }).start())
    await settle()
    expect(getUserMedia).toHaveBeenCalledTimes(isCall ? 0 : 1)
  },
)

test('of two saves the newer counts, whichever is answered last', async () => {
  // The request for old takes 20 ms longer to answer, which would let it finish last.
  fakeApi({ '*': ({ body }) => wait(JSON.stringify(body).includes('old') ? 20 : 0).then(() => ({})) })
  const user = { id: 'ada' }
  await Promise.all(['old', 'new'].map((id) => saveAccountDevices(user, { camera: camera(id) })))
  expect(readAccountDevices(user).cameraId).toBe('new')
})
