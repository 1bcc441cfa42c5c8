/*
 * Opens a camera, turns it into a track of the media engine and marks it as a camera. The browser
 * is asked first, with ever looser constraints, and the engine opens the camera itself when that
 * fails. If a camera requested by id cannot be found, the whole sequence runs once more without
 * the id. Taking over the prejoin camera is a separate entry that gives null when there is nothing
 * usable, so the caller can open one instead. The request's signal is checked between steps.
 */
import { untilAborted } from '@/lib/async/withDeadline'
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import type { CameraOptions, MediaEngine } from '@/realtime/media/MediaEngine'
import {
  errorMessageOf,
  isDeviceBusyError,
  isDeviceNotFoundError,
  isPermissionDeniedError,
} from '@/realtime/media/mediaErrors'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { forDevice, standardCameraConstraints } from '../devices/cameraConstraints'
import { takePrejoinCameraTrack } from '../devices/prejoinHandOff'
import { resetCaptureZoom } from '../devices/resetCaptureZoom'
import { closeCameraEffects } from '../effects/cameraEffects'
import { disposeCustomCameraTrack, getCustomCameraTrack } from '../effects/customCameraTrack'
import { captureEndedError, retryCaptureOnce } from '../publishing/boundedCapture'
import { logMediaTrace } from '../surfaces/mediaTrace'
import { closeTrackQuietly, getOriginMediaStreamTrack, readSafely } from '../surfaces/trackTools'
import { markCameraTrack } from './cameraMarks'

/**
 * Used only when the engine itself opens the camera on a phone.
 */
const PHONE_CAMERA_ENCODER_CONFIG = { width: 640, height: 480, frameRate: 20 }

export type Facing = 'user' | 'environment'

export interface CameraRequest {
  deviceId?: string | null | undefined
  /** Counts only without a device id. */
  facingMode?: Facing | undefined
  /** Names the occasion in traces. */
  label: string
  /** Ends the capture, and closes what it has opened. */
  signal: AbortSignal
}

/** Lets go of a camera, with its effects. */
export function closeCameraTrack(track: LocalVideoTrack): void {
  // Read before the track is closed, because the custom track is disposed of by its capture.
  const capture = getOriginMediaStreamTrack(track)
  if (capture) disposeCustomCameraTrack(capture)
  readSafely(() => closeCameraEffects(track))
  closeTrackQuietly(track)
}

/** From the picture that is wanted down to any picture of that camera. */
function constraintLadder({ deviceId, facingMode }: CameraRequest): MediaTrackConstraints[] {
  // The usual facing is taken out of the standard constraints so that it can go into every rung,
  // not just the first. For 'environment' without a device id, the last rung is still {
  // facingMode: 'environment' }; with a device id, no rung has a facing.
  const { facingMode: usualFacing, ...standard } = standardCameraConstraints()
  const facing = deviceId ? undefined : (facingMode ?? usualFacing)
  return [standard, { width: { ideal: 640 }, height: { ideal: 480 } }, {}].map((size) =>
    forDevice(facing ? { ...size, facingMode: facing } : size, deviceId),
  )
}

/**
 * Takes over the capture: on any failure, an abort included, it is disposed of here, and callers
 * need not clean up.
 */
async function wrapCameraCapture(media: MediaEngine, capture: MediaStreamTrack, signal: AbortSignal) {
  try {
    await untilAborted(resetCaptureZoom(capture), signal)
    // The camera can end while the zoom is being reset.
    if (capture.readyState !== 'live')
      throw captureEndedError('Camera capture ended before Agora could use it')
    return markCameraTrack(getCustomCameraTrack(media, capture))
  } catch (error) {
    disposeCustomCameraTrack(capture)
    throw error
  }
}

/** The camera that the prejoin screen left running, if it is the wanted one. */
export async function adoptPrejoinCameraTrack(
  media: MediaEngine,
  { deviceId, label, signal }: CameraRequest,
): Promise<LocalVideoTrack | null> {
  // Checked before the take, so an aborted request leaves the prejoin camera where it is.
  signal.throwIfAborted()
  const capture = takePrejoinCameraTrack(deviceId)
  if (!capture) return null
  logMediaTrace(`${label}-prejoin-adopted`, { deviceId, track: capture })
  // The capture is already disposed of when this fails, so null is enough for the caller.
  return wrapCameraCapture(media, capture, signal).catch(() => null)
}

/** The last resort: the media network opens the camera in its own way. */
async function captureByNetwork(
  media: MediaEngine,
  { deviceId, facingMode = 'user', signal }: CameraRequest,
) {
  const device = deviceId ? { cameraId: deviceId } : null
  // The facing counts only on a phone without a device id. A computer without one passes empty
  // options and leaves the choice to the engine.
  const options: CameraOptions = isMobileRuntime()
    ? {
        ...(device ?? { facingMode }),
        encoderConfig: PHONE_CAMERA_ENCODER_CONFIG,
        optimizationMode: 'motion',
      }
    : { ...device }
  // The check is inside the callback so that it also runs before a second try.
  const track = await retryCaptureOnce(() => {
    signal.throwIfAborted()
    return media.createCameraVideoTrack(options)
  })
  await resetCaptureZoom(getOriginMediaStreamTrack(track))
  return markCameraTrack(track)
}

async function captureCameraWithFallbacks(
  media: MediaEngine,
  request: CameraRequest,
): Promise<LocalVideoTrack> {
  const { deviceId, label, signal } = request
  // The latest busy or not-found error, kept because it tells more than the failure of the last
  // resort.
  let tellingFailure: unknown
  for (const video of constraintLadder(request)) {
    signal.throwIfAborted()
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ video })
      const [capture] = stream.getVideoTracks()
      if (!capture) throw captureEndedError('Camera capture ended during getUserMedia')
      logMediaTrace(`${label}-gum-success`, { constraints: video, stream })
      // The await is needed: without it, a failure while wrapping would skip the catch below and
      // the remaining rungs.
      return await wrapCameraCapture(media, capture, signal)
    } catch (error) {
      logMediaTrace(`${label}-gum-failed`, { constraints: video, error })
      // Another size would not help, and another try may open the permission prompt again.
      if (isPermissionDeniedError(error) || (deviceId && isDeviceNotFoundError(error))) throw error
      // With a device id, not-found has already been thrown above, so here it concerns requests
      // without one.
      if (isDeviceBusyError(error) || isDeviceNotFoundError(error)) tellingFailure = error
      if (isMobileRuntime())
        logger.warn('[Agora] Mobile camera initialization failed:', errorMessageOf(error))
    }
  }
  return captureByNetwork(media, request).catch((error: unknown) => {
    throw tellingFailure ?? error
  })
}

/** Opens the wanted camera; when that one is gone, another one, and then calls `onFallback`. */
export async function createCameraTrack(
  media: MediaEngine,
  request: CameraRequest,
  onFallback: () => void,
): Promise<LocalVideoTrack> {
  const capturing = captureCameraWithFallbacks(media, request).catch(async (error: unknown) => {
    // Other failures, such as a busy or forbidden camera, go to the caller and do not switch to
    // another device.
    if (!request.deviceId || !isDeviceNotFoundError(error)) throw error
    const track = await captureCameraWithFallbacks(media, { ...request, deviceId: null })
    // Called only once the other camera is open. If that fails too, its error reaches the caller
    // and no fallback is reported.
    onFallback()
    return track
  })
  // The capture may still finish after an abort; closeCameraTrack is passed along for such a late
  // track, so that the camera does not stay on.
  return untilAborted(capturing, request.signal, closeCameraTrack)
}
