import { getCaptureTrack } from '@/realtime/media/trackInternals'
import type { LocalTrack, MediaTrack, PlayOptions } from '@/realtime/media/tracks'
import { aspectOrientation, type Orientation } from './sourceAspect'

/* Nothing here throws. For a track that was closed meanwhile, the answer is a neutral value. */

type MaybeTrack = Pick<MediaTrack, 'getMediaStreamTrack'> | null | undefined

/** A track of the media network, or one of the browser. */
export type AnyTrack = Pick<MediaTrack, 'getMediaStreamTrack'> | MediaStreamTrack

/** The poster of video elements, so that phones draw no play button before the first frame. */
export const TRANSPARENT_PIXEL_GIF =
  'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'

/** What `read` returns; null when it returns nothing or throws. */
export function readSafely<Value>(read: () => Value | null | undefined): Value | null {
  try {
    return read() ?? null
  } catch {
    return null
  }
}

/** What the track puts out now: its capture, or the output of an effect. */
export const getSdkMediaStreamTrack = (track: MaybeTrack): MediaStreamTrack | null =>
  readSafely(() => track?.getMediaStreamTrack())

/** What the device gives, under any effect. */
export const getOriginMediaStreamTrack = (track: LocalTrack | null | undefined): MediaStreamTrack | null =>
  readSafely(() => track && getCaptureTrack(track))

/** The browser's track behind either kind of track. */
export const toMediaStreamTrack = (track: AnyTrack | null | undefined): MediaStreamTrack | null =>
  track && 'getMediaStreamTrack' in track ? getSdkMediaStreamTrack(track) : (track ?? null)

export const getCaptureSettings = (capture: MediaStreamTrack | null): MediaTrackSettings =>
  readSafely(() => capture?.getSettings()) ?? {}

/** Whether the id names no real device, like that of an audio graph's output. */
const isSyntheticDeviceId = (id: unknown): boolean =>
  typeof id !== 'string' || id === '' || /^webaudio[-_ ]/i.test(id)

/** The device that a microphone or camera captures. */
export function getTrackDeviceId(track: LocalTrack | null | undefined): string | null {
  const ids = [getOriginMediaStreamTrack(track), getSdkMediaStreamTrack(track)].map(
    (capture) => getCaptureSettings(capture).deviceId,
  )
  return ids.find((id) => !isSyntheticDeviceId(id)) ?? null
}

/** Whether the device still delivers. An effect's output stays "live" over a dead capture, so the capture is asked. */
export function isTrackLive(track: LocalTrack | null | undefined): boolean {
  const capture = getOriginMediaStreamTrack(track)
  return capture !== null && capture.readyState !== 'ended'
}

export function isTrackPlayable(track: MaybeTrack): boolean {
  const output = getSdkMediaStreamTrack(track)
  return !!track && 'play' in track && output !== null && output.readyState !== 'ended'
}

/** Plays a picture into an element, and says whether it does. */
export function playTrackSafely(
  track: (MaybeTrack & { play(element: HTMLElement, options?: PlayOptions): void }) | null | undefined,
  element: HTMLElement | null | undefined,
  { fit = 'contain', mirror = false }: PlayOptions = {},
): boolean {
  if (!track || !element || !isTrackPlayable(track)) return false
  try {
    track.play(element, { fit, mirror })
    return true
  } catch {
    return false
  }
}

/** Lets go of a track and its device. */
export function closeTrackQuietly(track: LocalTrack | null | undefined): void {
  readSafely(() => track?.stop())
  readSafely(() => track?.close())
}

export interface Dimensions {
  width: number
  height: number
  aspectRatio: number | null
  orientation: Orientation
}

function dimensionsOf(width = 0, height = 0): Dimensions {
  const aspectRatio = width > 0 && height > 0 ? width / height : null
  const orientation = aspectOrientation(aspectRatio)
  return { width: Math.round(width), height: Math.round(height), aspectRatio, orientation }
}

export function getTrackDimensions(track: AnyTrack | null | undefined): Dimensions & { deviceId: string } {
  const { width, height, deviceId = '' } = getCaptureSettings(toMediaStreamTrack(track))
  return { ...dimensionsOf(width, height), deviceId }
}

export const getVideoElementDimensions = (video: HTMLVideoElement | null | undefined): Dimensions =>
  dimensionsOf(video?.videoWidth, video?.videoHeight)

export const getElementAspectRatio = (element: Element | null | undefined): number | null =>
  dimensionsOf(element?.clientWidth, element?.clientHeight).aspectRatio
