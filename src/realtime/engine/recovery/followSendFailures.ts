/*
 * Listens to the client's exceptions and turns those that point to a broken device into a
 * reconcile of camera or microphone. For the video codes the camera is judged first: an ended
 * track is recovered, a stalled one is published again, and other failures of a live track are
 * just logged. What remains goes on to the microphone check.
 */
import { logger } from '@/lib/logging/logger'
import { getOriginMediaStreamTrack } from '@/realtime/local-media/surfaces/trackTools'
import type { MediaException } from '@/realtime/media/MediaClient'
import type { LocalTrack, LocalVideoTrack } from '@/realtime/media/tracks'
import type { ClientBinding, Engine } from '../core/Engine'
import { CAMERA_FAILURE_CARRY_WINDOW_MS } from '../timings'

/** The camera gives too few pictures; the other two codes blame the connection. */
const CAMERA_STALLED = 1001
const SEND_VIDEO_CODES = [CAMERA_STALLED, 1002, 1003]

const hasEnded = (track: LocalTrack | null) => getOriginMediaStreamTrack(track)?.readyState === 'ended'

/** Reads a dead or stalled camera and a dead microphone out of the client's warnings. */
export function followSendFailures(engine: Engine, binding: ClientBinding) {
  let lastFailure: { capture: unknown; at: number } | null = null

  /** Publishes a stalled camera again, once for each run of reports. */
  function onCameraStalled(track: LocalVideoTrack, details: object) {
    // Compares the underlying capture track, so a new wrapper around the same capture does not
    // count as a new failure.
    const capture = getOriginMediaStreamTrack(track) ?? track
    const isSameEpisode =
      lastFailure?.capture === capture && Date.now() - lastFailure.at < CAMERA_FAILURE_CARRY_WINDOW_MS
    // Renewed by every report, so a run lasts as long as the gaps stay below the window, however
    // long it is in total.
    lastFailure = { capture, at: Date.now() }
    if (isSameEpisode) return
    logger.warn('[Agora] exception SEND_VIDEO_FAILED: marking camera suspect, reconciling', details)
    engine.suspectTracks.add(track)
    void engine.camera.reconcile('exception-send-video-failed')
  }

  binding.on('exception', ({ code, msg, uid }: MediaException) => {
    if (engine.life.isLeaving) return
    const { videoTrack, audioTrack } = engine.tracks
    const details = { code, msg }
    if (videoTrack && SEND_VIDEO_CODES.includes(code)) {
      if (!hasEnded(videoTrack)) {
        if (code === CAMERA_STALLED) onCameraStalled(videoTrack, details)
        else logger.warn('[Agora] exception SEND_VIDEO_FAILED: log only', details)
        return
      }
      logger.warn('[Agora] exception SEND_VIDEO_FAILED: camera track dead  -  triggering recovery', details)
      void engine.camera.reconcile('exception-send-video-failed')
      // A stall concerns the camera alone. The other two codes go on, since the microphone may
      // have ended as well.
      if (code === CAMERA_STALLED) return
    }
    if (!hasEnded(audioTrack)) return logger.warn('[Agora] exception event:', { ...details, uid })
    logger.warn('[Agora] exception: mic native track ended - triggering mic recovery', details)
    void engine.microphone.reconcile('exception')
  })
}
