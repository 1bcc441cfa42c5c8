/* Chromium's way between a media track and its single pictures, which the type library does not know. */

interface TrackProcessor {
  /**
   * Pictures read from here belong to the reader, which has to close each one.
   */
  readonly readable: ReadableStream<VideoFrame>
}

/**
 * A track and a sink in one: pictures written to `writable` come out as the pictures of the track
 * itself.
 */
interface TrackGenerator extends MediaStreamTrack {
  readonly writable: WritableStream<VideoFrame>
}

interface FrameWindow {
  MediaStreamTrackProcessor?: new (options: { track: MediaStreamTrack }) => TrackProcessor
  MediaStreamTrackGenerator?: new (options: { kind: 'video' }) => TrackGenerator
}

/**
 * The cast adds both constructors as optional members, so whoever takes one has to test it before
 * `new`.
 */
const frameWindow = () => window as unknown as FrameWindow

export const canDrawFrames = () => {
  const { MediaStreamTrackProcessor, MediaStreamTrackGenerator } = frameWindow()
  return Boolean(MediaStreamTrackProcessor && MediaStreamTrackGenerator && 'OffscreenCanvas' in window)
}

const missing = () => new Error('This browser cannot change the pictures of a camera.')

export function readFrames(track: MediaStreamTrack): ReadableStream<VideoFrame> {
  const { MediaStreamTrackProcessor: Processor } = frameWindow()
  if (!Processor) throw missing()
  return new Processor({ track }).readable
}

/**
 * Throws where the constructor is missing, so ask `canDrawFrames` first.
 */
export function createFrameTrack(): TrackGenerator {
  const { MediaStreamTrackGenerator: Generator } = frameWindow()
  if (!Generator) throw missing()
  return new Generator({ kind: 'video' })
}
