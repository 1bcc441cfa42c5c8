import {
  type AnyTrack,
  getCaptureSettings,
  toMediaStreamTrack,
} from '@/realtime/local-media/surfaces/trackTools'

const keys = new WeakMap<object, string>()
let count = 0

/** A text that stands for one track object for as long as that lives. */
export function trackKeyOf(track: object): string {
  const key = keys.get(track) ?? `track-${++count}`
  keys.set(track, key)
  return key
}

const cameraFacingMode = (track: AnyTrack | null | undefined) =>
  getCaptureSettings(toMediaStreamTrack(track)).facingMode

/** The own camera is shown like a mirror, unless the person chose otherwise or it looks away from them. */
export const shouldMirrorCamera = (track: AnyTrack | null | undefined, mirrorSetting = true) =>
  mirrorSetting && cameraFacingMode(track) !== 'environment'
