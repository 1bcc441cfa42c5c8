/*
 * Sends named trace points to whoever has subscribed, through one signal shared by the module.
 * Live tracks, streams and video elements in the details are turned into plain snapshots at the
 * moment of the call, so a listener sees the values of that moment. The snapshot builders share
 * one track description, which streams apply to each of their tracks.
 */
import { createSignal } from '@/lib/live/Live'
import {
  type AnyTrack,
  getCaptureSettings,
  getTrackDimensions,
  getVideoElementDimensions,
  readSafely,
  toMediaStreamTrack,
} from './trackTools'

type Details = Readonly<Record<string, unknown>>

const traces = createSignal<[name: string, details: Details]>()

/** Hears what capturing, publishing and drawing do. Nothing is recorded while nobody listens. */
export const onMediaTrace = traces.subscribe

const isMediaTraceEnabled = traces.hasListeners

/** A trace point. A `track`, `stream` or `video` among the details is replaced by its snapshot. */
export function logMediaTrace(
  name: string,
  details: Details & {
    track?: AnyTrack | null | undefined
    stream?: MediaStream | undefined
    video?: HTMLVideoElement | null | undefined
  } = {},
): void {
  // Leaves before the snapshots are built, since reading settings and layout sizes has a cost.
  if (!isMediaTraceEnabled()) return
  const { track, stream, video } = details
  // The snapshots are spread last so that they replace the raw objects under the same keys. A null
  // track stays null.
  traces.emit(name, {
    ...details,
    ...(track && { track: describeMediaTrack(track) }),
    ...(stream && { stream: describeMediaStream(stream) }),
    ...(video && { video: describeVideoElement(video) }),
  })
}

/**
 * Gives null when no browser track can be read. Constraints and capabilities fall back to empty
 * objects, because a browser may lack getCapabilities.
 */
function describeMediaTrack(track: AnyTrack) {
  const capture = toMediaStreamTrack(track)
  if (!capture) return null
  const { kind, label, readyState, enabled, muted } = capture
  return {
    kind,
    label,
    readyState,
    enabled,
    muted,
    settings: getCaptureSettings(capture),
    constraints: readSafely(() => capture.getConstraints()) ?? {},
    capabilities: readSafely(() => capture.getCapabilities()) ?? {},
    dimensions: getTrackDimensions(capture),
  }
}

const describeMediaStream = (stream: MediaStream) => ({
  id: stream.id,
  active: stream.active,
  videoTracks: stream.getVideoTracks().map(describeMediaTrack),
  audioTracks: stream.getAudioTracks().map(describeMediaTrack),
})

function describeVideoElement(video: HTMLVideoElement) {
  const { clientWidth, clientHeight, offsetWidth, offsetHeight, readyState, paused, muted } = video
  const { objectFit, transform } = video.style
  const box = { clientWidth, clientHeight, offsetWidth, offsetHeight }
  return {
    ...box,
    objectFit,
    transform,
    readyState,
    paused,
    muted,
    dimensions: getVideoElementDimensions(video),
  }
}
