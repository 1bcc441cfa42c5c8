import { text, translate } from '@/lib/language/translate'
import type { ShowToastOptions } from '@/lib/toasts/showToast'
import { isMobileCameraPolicyError } from '@/realtime/local-media/camera/cameraMarks'
import { isCaptureEndedError } from '@/realtime/local-media/publishing/boundedCapture'
import { describeCameraError } from '@/realtime/local-media/publishing/deviceErrors'
import {
  isConnectionStateError,
  isDeviceNotFoundError,
  isPermissionDeniedError,
} from '@/realtime/media/mediaErrors'
import { isCleanupPending } from '../devices/TrackSlot'

/** Why a camera is opened. "resume" follows an interruption by the phone; "restore" follows a failed flip. */
export type CameraCause = 'join' | 'toggle' | 'switch' | 'flip' | 'restore' | 'recovery' | 'resume'

/** What a failure means: try again as soon as possible, try again after a pause, or leave the camera off. */
type Outcome = 'retry-soon' | 'retry-later' | 'off'

const OPEN_FAILED = text('Camera access denied or unavailable. Check browser permissions.')
const SWITCH_FAILED = text('Could not switch camera. The device may be unavailable or in use.')

/** The session's error when a camera that the user asked for does not open. */
export const CAMERA_ERRORS: Partial<Record<CameraCause, string>> = {
  toggle: OPEN_FAILED,
  switch: SWITCH_FAILED,
  flip: SWITCH_FAILED,
}

export function judgeCameraFailure(cause: CameraCause, error: unknown, isConnected: boolean): Outcome {
  if (isPermissionDeniedError(error) || isMobileCameraPolicyError(error)) return 'off'
  if (!isConnected || isConnectionStateError(error) || isCleanupPending(error)) return 'retry-soon'
  return cause === 'recovery' || cause === 'resume' || isCaptureEndedError(error) ? 'retry-later' : 'off'
}

/** The toast for a failure; null when a notice already says it, or the user asked for nothing. */
export function cameraFailureToast(
  cause: CameraCause,
  error: unknown,
  onRetry: () => void,
): ShowToastOptions | null {
  if (isMobileCameraPolicyError(error)) return describeCameraError(error)
  if (cause === 'recovery' || cause === 'resume' || isPermissionDeniedError(error)) return null
  if (isCleanupPending(error)) {
    return {
      title: translate('Camera is still reconnecting'),
      description: translate('We will retry once the previous camera has disconnected.'),
    }
  }
  const isStart = cause === 'join' || cause === 'toggle'
  if (isStart && isDeviceNotFoundError(error)) return null
  return describeCameraError(error, { action: isStart ? 'enable' : 'switch', onRetry })
}
