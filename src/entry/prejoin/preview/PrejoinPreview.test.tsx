/*
 * Runs PrejoinPreview against fake devices and checks which of them end up open, what state they
 * show and which trouble titles the person would read. The devices are set up before the preview
 * opens, because opening starts the first capture. Captures are asynchronous and the timers are
 * fake, so the tests call settle before they look at the result. The last tests also check what a
 * handover leaves in the tab's memory and in the account.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import type { User } from '@/lib/session/user'
import { fakeApi } from '@/lib/testing/fakeApi'
import { readTabDevices, writeTabDevices } from '@/realtime/local-media/devices/memory/deviceMemory'
import { releasePrejoinDevices } from '@/realtime/local-media/devices/prejoinHandOff'
import { camera, fakeDevices, microphone } from '@/realtime/local-media/devices/testing/fakeDevices'
import { describeDeviceTrouble } from '../screen/describeDeviceTrouble'
import { PrejoinPreview } from './PrejoinPreview'
import { resolveDeviceState } from './previewState'

beforeEach(() => void vi.useFakeTimers())
// A camera that was handed over is held outside the preview, and device choices live in storage,
// so both would leak into the next test.
afterEach(() => {
  releasePrejoinDevices()
  vi.useRealTimers()
  localStorage.clear()
  sessionStorage.clear()
})

/**
 * With 0 this runs pending promises and timers that are already due, which is enough for a fake
 * capture that answers at once.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const laptop = () => fakeDevices(camera('front'), camera('desk'), microphone('mic'))

/**
 * Closing is registered before the first wait, so the devices are let go even if an assertion
 * fails. A test may also close earlier: closing twice does no harm.
 */
async function openPreview(wanted = { camera: true, microphone: true }, user: User | null = null) {
  const preview = new PrejoinPreview(wanted)
  const close = preview.open(user)
  onTestFinished(close)
  await settle()
  const states = () => [preview.state.get().camera, preview.state.get().microphone].map(resolveDeviceState)
  const troubles = () => describeDeviceTrouble(preview.state.get()).map(({ title }) => title)
  return { preview, close, states, troubles }
}

test.each([
  [{ front: 'NotAllowedError' }, ['denied', 'granted'], ['Your camera is blocked']],
  [{ mic: 'NotReadableError' }, ['granted', 'unavailable'], ["Couldn't start your microphone"]],
  [
    { front: 'NotAllowedError', mic: 'NotAllowedError' },
    ['denied', 'denied'],
    ['Your camera and microphone are blocked'],
  ],
  [
    { front: 'NotReadableError', mic: 'NotAllowedError' },
    ['unavailable', 'denied'],
    ["Couldn't start your camera", 'Your microphone is blocked'],
  ],
])('what can be opened is opened, and the rest is explained: %j', async (failures, expected, sentences) => {
  const browser = laptop()
  for (const [id, name] of Object.entries(failures)) browser.failures.set(id, name)
  const { preview, states, troubles } = await openPreview()
  expect([states(), troubles()]).toEqual([expected, sentences])
  browser.failures.clear()
  // Only wanted devices with an error are tried again, so in the first row the open microphone is
  // left alone.
  preview.retry()
  await settle()
  expect([browser.open(), troubles()]).toEqual([['front', 'mic'], []])
})

test('a device that hangs ends the wait without further attempts', async () => {
  const browser = laptop()
  // The promise never settles, like a device that hangs. The single call expected below shows that
  // both kinds shared one request and that nothing followed the timeout.
  browser.getUserMedia.mockReturnValue(new Promise(() => {}))
  const { troubles } = await openPreview()
  await settle(10_000)
  expect(troubles()).toEqual(['Your camera or microphone is not responding'])
  expect(browser.getUserMedia).toHaveBeenCalledOnce()
})

test('a preferred camera that is gone gives way, and a missing one starts when it is plugged in', async () => {
  writeTabDevices({ camera: 'gone' })
  const browser = fakeDevices(microphone('mic'))
  const { troubles } = await openPreview()
  expect(troubles()).toEqual(['No camera found'])
  // The camera list grows from none to one and the last error was a missing device, so the refresh
  // opens "new" although the tab still remembers "gone".
  browser.plug(camera('new'))
  await settle()
  expect(browser.open()).toEqual(['mic', 'new'])
})

test('a failed switch keeps the old camera, shown as on', async () => {
  const browser = laptop()
  browser.failures.set('desk', 'NotReadableError')
  const { preview, states, troubles } = await openPreview()
  preview.select('camera', 'desk')
  await settle()
  expect([browser.open(), states(), troubles()]).toEqual([
    ['front', 'mic'],
    ['granted', 'granted'],
    ["Couldn't switch camera"],
  ])
  // The attempt had put "desk" into the state. Listing the devices afterwards sets the id back to
  // that of the track that is still open.
  expect(preview.state.get().camera.deviceId).toBe('front')
})

test('a phone lets go of a camera that was still opening when another was chosen', async () => {
  const browser = laptop()
  Object.assign(navigator, { userAgent: 'Android Mobile' })
  const capture = browser.getUserMedia.getMockImplementation()!
  const alreadyOpen: string[] = []
  // The delay keeps the first capture under way while "desk" is chosen. Noting what is open at
  // each camera request proves that "front" was released before the next camera was asked for, and
  // not just by the end.
  browser.getUserMedia.mockImplementation(async (wish) => {
    if (wish.video) alreadyOpen.push(...browser.open())
    await wait(1_000)
    return capture(wish)
  })
  const { preview } = await openPreview()
  preview.select('camera', 'desk')
  await settle(5_000)
  expect(browser.open()).toEqual(['desk', 'mic'])
  expect(alreadyOpen).not.toContain('front')
})

test('what is off holds no device, however fast the switches move', async () => {
  const browser = laptop()
  const { preview, close } = await openPreview({ camera: true, microphone: false })
  expect(browser.open()).toEqual(['front'])
  // The first false releases "front", true queues a new capture, and the last false comes before
  // that capture has asked for a device, so the camera is left out of the request.
  for (const isOn of [false, true, false]) preview.setWanted('camera', isOn)
  preview.setWanted('microphone', true)
  // This has no effect, because the person has already moved the microphone's switch.
  preview.setDefault('microphone', false)
  await settle()
  expect(browser.open()).toEqual(['mic'])
  // The preview closes while this capture is still pending, so no camera may stay open afterwards.
  preview.setWanted('camera', true)
  close()
  await settle()
  expect(browser.open()).toEqual([])
})

test('a lent microphone is replaced unless it was chosen', async () => {
  // The lent microphone comes first in the list, so opening "mic" shows that it was passed over on
  // purpose and not by order.
  const browser = fakeDevices(microphone('lent', 'iPhone Microphone'), microphone('mic'))
  const { preview } = await openPreview({ camera: false, microphone: true })
  expect(browser.open()).toEqual(['mic'])
  preview.select('microphone', 'lent')
  await settle()
  expect(browser.open()).toEqual(['lent'])
})

test('whoever does without the usual devices today has them again next time', async () => {
  const saves = fakeApi({ '*': () => ({}) })
  const user = { id: 'ada', devicePreferences: { cameraId: 'webcam', microphoneId: 'headset' } }
  laptop()
  const { preview, close } = await openPreview({ camera: true, microphone: true }, user)
  preview.handOver(user)
  close()
  // Neither usual device is plugged in, so "front" and "mic" stand in. Nothing was picked by hand,
  // so the account is not touched, and the tab notes the usual ids as intended.
  expect([saves, readTabDevices()]).toMatchObject([
    [],
    { camera: 'front', cameraIntended: 'webcam', microphone: 'mic', microphoneIntended: 'headset' },
  ])
  const next = await openPreview({ camera: true, microphone: true }, user)
  next.preview.select('camera', 'desk')
  await settle()
  next.preview.handOver(user)
  next.close()
  expect(saves).toMatchObject([{ body: { cameraId: 'desk' } }])
  expect(saves[0]?.body).not.toHaveProperty('microphoneId')
})

test('at the press the camera runs on for the session, and the choices are kept for the tab', async () => {
  const browser = laptop()
  const { preview, close } = await openPreview()
  preview.select('camera', 'desk')
  await settle()
  preview.handOver(null)
  // Closing releases what the preview still has, except a camera held for the session. The
  // microphone was already let go in handOver.
  close()
  expect(browser.open()).toEqual(['desk'])
  expect(readTabDevices()).toMatchObject({ camera: 'desk', microphone: 'mic' })
})
