import { disposeCustomCameraTrack } from '../effects/customCameraTrack'
import { offersMicrophonesOnly } from './microphoneChoice'

/** Dispatched on a held camera that is closed because no session took it. */
export const PREJOIN_RELEASED_EVENT = 'halvo-prejoin-released'

/** A held device is closed when no session takes it in time, as after a long wait at the door. */
const HOLD_MS = 60_000

function createHold(letGo: (track: MediaStreamTrack) => void) {
  let held: MediaStreamTrack | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const take = () => {
    const track = held
    clearTimeout(timer)
    held = null
    return track
  }
  const release = () => {
    const track = take()
    if (track) letGo(track)
  }
  const hold = (track: MediaStreamTrack) => {
    if (track === held) take()
    else release()
    held = track
    timer = setTimeout(release, HOLD_MS)
  }
  return { hold, take, release, peek: () => held }
}

function discardCamera(track: MediaStreamTrack) {
  disposeCustomCameraTrack(track)
  track.dispatchEvent(new Event(PREJOIN_RELEASED_EVENT))
}

const camera = createHold(discardCamera)
const microphone = createHold((track) => track.stop())

/** Keeps the preview's camera running for the session, which spares it the second that a camera needs to start. */
export const holdPrejoinCameraTrack = camera.hold

/** The held camera, without taking it. */
export const peekPrejoinCameraTrack = camera.peek

export const releasePrejoinCamera = camera.release
export const releasePrejoinMicrophone = microphone.release

/** Hands over the held camera, once; null when there is none, it has ended, or another camera is wanted. */
export function takePrejoinCameraTrack(deviceId?: string | null): MediaStreamTrack | null {
  const track = camera.take()
  if (!track) return null
  const heldId = track.getSettings().deviceId
  if (track.readyState !== 'live' || (deviceId && heldId && heldId !== deviceId)) {
    discardCamera(track)
    return null
  }
  track.enabled = true
  return track
}

/** Browsers on iOS ask for the permission again unless a capture stays open until the next one starts. */
export const isMicrophoneHandOffAvailable = offersMicrophonesOnly

/** Keeps the preview's microphone open, and silent, until the session has its own. */
export function holdPrejoinMicrophoneTrack(track: MediaStreamTrack): void {
  track.enabled = false
  microphone.hold(track)
}

export const isHeldForHandOff = (track: MediaStreamTrack): boolean =>
  track === camera.peek() || track === microphone.peek()

/** Lets go of whatever the prejoin screen left behind. */
export function releasePrejoinDevices(): void {
  camera.release()
  microphone.release()
}
