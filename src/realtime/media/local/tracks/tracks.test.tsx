import { expect, test, vi } from 'vitest'
import { CameraTrack } from './PictureTrack'
import { ReceivedSound } from './ReceivedSound'
import { SoundTrack } from './SoundTrack'

/** A capture that remembers whether its device is on. */
class FakeCapture extends EventTarget {
  readonly kind = 'video'
  readonly label: string
  enabled = true
  readyState = 'live'
  contentHint = ''
  constructor(label: string) {
    super()
    this.label = label
  }
  /**
   * Fires no 'ended' event, just as a real track fires none when its own stop() is called.
   */
  stop() {
    this.readyState = 'ended'
  }
}

class FakeStream {
  getTracks = () => []
  addTrack() {}
  removeTrack() {}
}

function createCamera() {
  vi.stubGlobal('MediaStream', FakeStream)
  const captures: FakeCapture[] = []
  const open = async (deviceId = 'first') => {
    // Opening takes 10 ms, which leaves room for other calls to arrive meanwhile.
    await new Promise((resolve) => setTimeout(resolve, 10))
    const capture = new FakeCapture(deviceId)
    captures.push(capture)
    return capture as unknown as MediaStreamTrack
  }
  const first = new FakeCapture('first')
  captures.push(first)
  const camera = new CameraTrack(first as unknown as MediaStreamTrack, { openCapture: open })
  return {
    camera,
    devicesOn: () => captures.filter((one) => one.readyState === 'live').map((one) => one.label),
  }
}

test('quick switching ends in the last wish, with one device on at most', async () => {
  const { camera, devicesOn } = createCamera()
  // The calls are made at once but run in turn: the first capture is stopped, another is opened,
  // and that one is stopped as well.
  await Promise.all([camera.setEnabled(false), camera.setEnabled(true), camera.setEnabled(false)])
  expect([camera.enabled, devicesOn()]).toEqual([false, []])
  await Promise.all([camera.setEnabled(true), camera.setDevice('second'), camera.setDevice('third')])
  expect([camera.enabled, devicesOn()]).toEqual([true, ['third']])
})

test('a device chosen while the camera is off stays off, and is the one that comes on', async () => {
  const { camera, devicesOn } = createCamera()
  await camera.setEnabled(false)
  await camera.setDevice('second')
  expect(devicesOn()).toEqual([])
  await camera.setEnabled(true)
  expect(devicesOn()).toEqual(['second'])
})

test('a camera that is closed while its device opens leaves no device on', async () => {
  const { camera, devicesOn } = createCamera()
  const switching = camera.setDevice('second')
  // Closes at 1 ms, while the device needs 10. The capture that still arrives must be stopped at
  // once, and the switch must reject.
  setTimeout(() => camera.close(), 1)
  await expect(switching).rejects.toMatchObject({ code: 'INVALID_TRACK' })
  expect(devicesOn()).toEqual([])
})

test('a muted camera stays dark over a change of device', async () => {
  const { camera } = createCamera()
  await camera.setMuted(true)
  await camera.setDevice('second')
  // A new FakeCapture starts with `enabled` true, so false shows that the mute was carried over to
  // it.
  expect(camera.getMediaStreamTrack()).toMatchObject({ label: 'second', enabled: false })
})

test('a sound that plays already is not loaded again, but a new connection’s is', () => {
  vi.stubGlobal('MediaStream', FakeStream)
  const loads: boolean[] = []
  class FakePlayer {
    #source: unknown = null
    volume = 1
    play = async () => {}
    get srcObject() {
      return this.#source
    }
    set srcObject(source: unknown) {
      this.#source = source
      // Notes true for a loaded stream and false for a cleared source.
      loads.push(source !== null)
    }
  }
  vi.stubGlobal('Audio', FakePlayer)
  const createTrack = () => new FakeCapture('voice') as unknown as MediaStreamTrack
  const sound = new ReceivedSound(7, createTrack(), () => {})
  sound.play()
  sound.play()
  expect(loads).toEqual([true])
  sound.useTrack(createTrack())
  // The second play() added no entry. The change of track adds two: false for the clearing, true
  // for the load after it.
  expect(loads).toEqual([true, false, true])
})

test('nobody hears a microphone at 0%, also while the browser holds the audio graph back', () => {
  vi.stubGlobal('MediaStream', FakeStream)
  const createNode = () => ({ gain: { value: 1 }, connect() {}, disconnect() {} })
  const processed = new FakeCapture('processed')
  // Its resume() leaves the state at 'suspended', like a browser that still waits for a gesture.
  class HeldContext extends EventTarget {
    state = 'suspended'
    resume = async () => {}
    createGain = createNode
    createMediaStreamSource = createNode
    createMediaStreamDestination = () => ({ stream: { getAudioTracks: () => [processed] } })
  }
  vi.stubGlobal('AudioContext', HeldContext)
  const capture = new FakeCapture('voice') as unknown as MediaStreamTrack
  const microphone = new SoundTrack(capture)
  microphone.setVolume(50)
  expect(microphone.getMediaStreamTrack()).toBe(capture)
  // At 50 the raw capture was expected, because the held graph gives no sound; at 0 that silence
  // is what is wanted.
  microphone.setVolume(0)
  expect(microphone.getMediaStreamTrack()).toBe(processed)
})
