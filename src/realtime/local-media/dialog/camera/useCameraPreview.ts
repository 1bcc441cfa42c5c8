/*
 * Supplies the two tracks a camera preview can show: the session's current output, found by
 * polling, and a capture opened for the preview alone. The own capture runs inside `runPreview`,
 * whose signal governs its life: an abort clears the state and disposes of the track. Failures
 * come back as `error`, with `retry` to start over.
 */
import { useEffect, useState } from 'react'
import { wait } from '@/lib/async/wait'
import { logger } from '@/lib/logging/logger'
import { isPermissionDeniedError } from '@/realtime/media/mediaErrors'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { forDevice, standardCameraConstraints } from '../../devices/cameraConstraints'
import { getMediaDevices, stopTracks } from '../../devices/enumerateDevices'
import { runPreview } from '../../devices/previews'
import { disposeCustomCameraTrack } from '../../effects/customCameraTrack'
import { captureError, startCaptureWithTimeout } from '../../publishing/boundedCapture'
import { getSdkMediaStreamTrack } from '../../surfaces/trackTools'

const RETRY_AFTER_MS = 350
const OUTPUT_CHECK_MS = 100

/** What the session's camera puts out now. An effect replaces that track, and no event says so. */
export function useLiveOutput(camera: LocalVideoTrack | null | undefined): MediaStreamTrack | null {
  const [output, setOutput] = useState(() => getSdkMediaStreamTrack(camera))
  useEffect(() => {
    // Setting the same track again changes nothing, so the preview renders anew only when the
    // track was replaced, at most about 100 ms late.
    const timer = setInterval(() => setOutput(getSdkMediaStreamTrack(camera)), OUTPUT_CHECK_MS)
    return () => clearInterval(timer)
  }, [camera])
  // The state can still hold the last track when `camera` is gone, so both are checked.
  return camera && output?.readyState === 'live' ? output : null
}

async function openCamera(deviceId: string, signal: AbortSignal): Promise<MediaStreamTrack | null> {
  const devices = getMediaDevices()
  if (!devices) throw captureError('NOT_SUPPORTED', 'Camera access not supported in this browser')
  const start = () => devices.getUserMedia({ video: forDevice(standardCameraConstraints(), deviceId) })
  const open = () => startCaptureWithTimeout(['camera'], start, stopTracks)
  // Tries once more after 350 ms, since a camera may still be in use by whatever held it last. A
  // refusal is final, and a second failure goes to the caller.
  const stream = await open().catch(async (error: unknown) => {
    if (isPermissionDeniedError(error) || !(await wait(RETRY_AFTER_MS, signal))) throw error
    return open()
  })
  const [track] = stream.getVideoTracks()
  // An abort during opening came too early for the listener below, so the stream is stopped here.
  if (!track || signal.aborted) {
    stopTracks(stream)
    return null
  }
  signal.addEventListener('abort', () => disposeCustomCameraTrack(track))
  return track
}

/** A capture of the dialog's own, while it is wanted and the session has not asked for the camera. */
export function useOwnCamera(deviceId: string, isWanted: boolean) {
  const [outcome, setOutcome] = useState<{ track?: MediaStreamTrack | null; error?: unknown }>({})
  // Its value means nothing; raising it makes the effect run again.
  const [attempt, setAttempt] = useState(0)

  useEffect(() => {
    if (!isWanted) return
    return runPreview('camera', async (signal) => {
      // Added before the camera opens, so an abort at any point clears the track or error.
      signal.addEventListener('abort', () => setOutcome({}))
      try {
        const track = await openCamera(deviceId, signal)
        // A result that comes after the abort must not overwrite the cleared state.
        if (!signal.aborted) setOutcome({ track })
      } catch (error) {
        if (isPermissionDeniedError(error)) logger.warn('Camera preview unavailable: permission denied')
        else logger.error('Failed to start camera preview:', error)
        if (!signal.aborted) setOutcome({ error })
      }
    })
  }, [deviceId, isWanted, attempt])

  return { track: outcome.track ?? null, error: outcome.error, retry: () => setAttempt(attempt + 1) }
}
