import type { MediaType, RemoteAudioTrack, RemoteVideoTrack } from '@/realtime/media/tracks'

const nothing = () => {}

/** A device's capture, as the browser gives it. */
export class FakeCapture extends EventTarget {
  readyState = 'live'
  enabled = true
  muted = false
  label = ''
  readonly kind: MediaType

  constructor(kind: MediaType) {
    super()
    this.kind = kind
  }

  stop = () => void (this.readyState = 'ended')
  getSettings = () => ({ deviceId: `${this.kind}-1`, width: 1280, height: 720, frameRate: 30 })
  getCapabilities = () => ({})
  getConstraints = () => ({})
  applyConstraints = async () => {}
}

/** A track of the media network around a capture. */
export function createFakeLocalTrack(capture: FakeCapture) {
  const track = {
    trackMediaType: capture.kind,
    muted: false,
    enabled: true,
    getMediaStreamTrack: () => capture,
    getVolumeLevel: () => 0,
    async setMuted(muted: boolean) {
      track.muted = muted
      capture.enabled = !muted
    },
    setEncoderConfiguration: async () => {},
    setOptimizationMode: async () => {},
    close: capture.stop,
    setVolume: nothing,
    stop: nothing,
    unpipe: nothing,
    on: nothing,
    off: nothing,
  }
  return track
}

/** Somebody else's sound or picture; `level` is how loud it is, from 0 to 1. */
export function createFakeRemoteTrack(type: MediaType) {
  const capture = new FakeCapture(type)
  const track = {
    level: 0,
    isPlaying: true,
    getVolumeLevel: () => track.level,
    getMediaStreamTrack: () => capture,
    on: nothing,
  }
  return track as unknown as RemoteAudioTrack & RemoteVideoTrack & { level: number }
}
