import type { MediaEngine } from '@/realtime/media/MediaEngine'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { closeCameraEffects } from './cameraEffects'

type TrackMaker = Pick<MediaEngine, 'createCustomVideoTrack'>

const wrappers = new WeakMap<MediaStreamTrack, { engine: TrackMaker; track: LocalVideoTrack }>()

/** The media network's track over a camera's capture: one for each, so that effects outlive the preview. */
export function getCustomCameraTrack(engine: TrackMaker, capture: MediaStreamTrack): LocalVideoTrack {
  const known = wrappers.get(capture)
  if (known?.engine === engine) return known.track
  // The preview guessed another media network than the room uses.
  if (known) closeCameraEffects(known.track)
  const track = engine.createCustomVideoTrack({ mediaStreamTrack: capture })
  wrappers.set(capture, { engine, track })
  return track
}

export const peekCustomCameraTrack = (capture: MediaStreamTrack): LocalVideoTrack | null =>
  wrappers.get(capture)?.track ?? null

/** Lets go of a camera, with its effects and its wrapper. */
export function disposeCustomCameraTrack(capture: MediaStreamTrack): void {
  capture.stop()
  const track = peekCustomCameraTrack(capture)
  if (!track) return
  wrappers.delete(capture)
  try {
    const output = track.getMediaStreamTrack()
    closeCameraEffects(track)
    output.stop()
    track.stop()
    track.close()
  } catch {
    // The capture has stopped already, so a wrapper that fails to close does no harm.
  }
}
