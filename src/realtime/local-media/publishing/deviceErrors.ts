/*
 * Turns an error from opening or switching a camera or microphone into toast options. The error is
 * first sorted into one problem, then problem and device together pick a title and description
 * from a fixed table. A failed switch and a phone camera's policy error have wordings of their
 * own. Texts are translated when a toast is built, and the functions only return options, so
 * showing the toast is left to the caller.
 */
import { text, translate } from '@/lib/language/translate'
import type { ShowToastOptions } from '@/lib/toasts/showToast'
import { NO_CAPTURE_HELP } from '@/realtime/media/captureHelp'
import {
  errorMessageOf,
  hasErrorName,
  isConnectionStateError,
  isConstraintError,
  isDeviceBusyError,
  isDeviceNotFoundError,
  isPermissionDeniedError,
} from '@/realtime/media/mediaErrors'
import { isMobileCameraPolicyError } from '../camera/cameraMarks'
import { getMediaDevices } from '../devices/enumerateDevices'
import { type CaptureKind, isCaptureStartTimeout } from './boundedCapture'

/**
 * The keys of the text table. 'stuck' is a capture that did not start in time, and 'other' is
 * whatever no check recognises.
 */
type Problem =
  | 'permission'
  | 'notFound'
  | 'stuck'
  | 'inUse'
  | 'incompatible'
  | 'unsupported'
  | 'connection'
  | 'other'

const NOT_CONNECTED = text('You are not connected right now. Try again once the connection is back.')
const START_FAILED = text("We couldn't start your device. Try again, or pick a different device in Settings.")
const SWITCH_FAILED = text(
  "We couldn't switch your device. Try again, or pick a different device in Settings.",
)

/**
 * Both records must be complete, so a new `CaptureKind` or `Problem` does not compile until it has
 * a title and description here.
 */
const DEVICE_ERROR_TEXTS: Record<CaptureKind, Record<Problem, [title: string, description: string]>> = {
  camera: {
    permission: [
      text('Camera permission needed'),
      text(
        'Your camera is blocked. To use your camera in this studio session, you need to allow camera access in your browser or device settings.',
      ),
    ],
    notFound: [text('No camera found'), text('Connect a camera, or pick a different one in Settings.')],
    stuck: [
      text('Your camera is not responding'),
      text('Unplug it and plug it in again, or pick a different camera in Settings.'),
    ],
    inUse: [
      text('Your camera is in use'),
      text('Close other apps or tabs that use your camera, then try again.'),
    ],
    incompatible: [
      text("This camera can't be used"),
      text('Choose a lower resolution or a different camera in Settings.'),
    ],
    unsupported: [text("This page can't use a camera"), NO_CAPTURE_HELP],
    connection: [text("Couldn't start your camera"), NOT_CONNECTED],
    other: [text("Couldn't start your camera"), START_FAILED],
  },
  microphone: {
    permission: [
      text('Microphone permission needed'),
      text(
        'Your microphone is blocked. To speak in this studio session, you need to allow microphone access in your browser or device settings.',
      ),
    ],
    notFound: [
      text('No microphone found'),
      text('Connect a microphone, or pick a different one in Settings.'),
    ],
    stuck: [
      text('Your microphone is not responding'),
      text('Unplug it and plug it in again, or pick a different microphone in Settings.'),
    ],
    inUse: [
      text('Your microphone is in use'),
      text('Close other apps or tabs that use your microphone, then try again.'),
    ],
    incompatible: [text("This microphone can't be used"), text('Pick a different microphone in Settings.')],
    unsupported: [text("This page can't use a microphone"), NO_CAPTURE_HELP],
    connection: [text("Couldn't start your microphone"), NOT_CONNECTED],
    other: [text("Couldn't start your microphone"), START_FAILED],
  },
}

/** Whole sentences, because the device's name changes its article in other languages. */
const SWITCH_TITLES = {
  camera: text("Couldn't switch camera"),
  microphone: text("Couldn't switch microphone"),
}

/**
 * The first match wins, so the order is part of the result: an error that counts as both denied
 * and busy is reported as 'permission', and then gets no retry button.
 */
function problemOf(error: unknown): Problem {
  if (isPermissionDeniedError(error)) return 'permission'
  if (isDeviceNotFoundError(error)) return 'notFound'
  if (isCaptureStartTimeout(error)) return 'stuck'
  if (isDeviceBusyError(error)) return 'inUse'
  if (isConstraintError(error)) return 'incompatible'
  // Without media devices, whatever is still unmatched becomes 'unsupported', even a plain
  // TypeError or a connection error. Below the connection check, the latter would tell a person to
  // wait for a connection that cannot help.
  if (!getMediaDevices() || hasErrorName(error, ['NotSupportedError', 'NOT_SUPPORTED'])) return 'unsupported'
  if (isConnectionStateError(error)) return 'connection'
  // The last resort goes by the message: "Could not start video source" gives 'inUse', while
  // "refused" gives 'other'.
  return /\bin use\b|\bbusy\b|could not start \w+ source/i.test(errorMessageOf(error)) ? 'inUse' : 'other'
}

interface Attempt {
  device?: CaptureKind
  /**
   * Changes the wording of the problem 'other' alone; every other problem reads the same for both
   * actions.
   */
  action?: 'enable' | 'switch'
  /** Offered when another program holds the device. */
  onRetry?: () => void
}

/** The toast that tells a person what to do about a camera or microphone that did not open. */
export function describeDeviceError(
  error: unknown,
  { device = 'camera', action = 'enable', onRetry }: Attempt = {},
): ShowToastOptions {
  const problem = problemOf(error)
  // A switch that fails with 'notFound' still shows "No camera found", which says more than the
  // general switch text.
  const [title, description] =
    problem === 'other' && action === 'switch'
      ? [SWITCH_TITLES[device], SWITCH_FAILED]
      : DEVICE_ERROR_TEXTS[device][problem]
  // For other problems, or without `onRetry`, this is `false` or `undefined`. Spreading either
  // adds nothing, so the toast has no `action`.
  const retry = problem === 'inUse' &&
    onRetry && { action: { label: translate('Try again'), onClick: onRetry } }
  return { title: translate(title), description: translate(description), variant: 'destructive', ...retry }
}

/** The toast for a phone's camera that could not be held to safe settings. */
export function buildPhoneSafeCameraNotice({ restored = false } = {}): ShowToastOptions {
  // Not marked 'destructive', unlike the notice below: the previous camera is running again.
  if (restored) {
    return {
      title: translate('Camera switch cancelled'),
      description: translate(
        'The selected camera could not use phone-safe video settings, so your previous camera was restored.',
      ),
    }
  }
  return {
    title: translate('Camera paused to protect your device'),
    description: translate(
      'Phone-safe video settings could not be applied. Your audio is still connected; try the camera again.',
    ),
    variant: 'destructive',
  }
}

/** Like `describeDeviceError` for a camera; with `restored` it says that the previous camera is back. */
export function describeCameraError(
  error: unknown,
  { restored = false, ...attempt }: Omit<Attempt, 'device'> & { restored?: boolean } = {},
): ShowToastOptions {
  // Comes before the `restored` check, so a policy failure keeps its own wording whether or not
  // the previous camera is back.
  if (isMobileCameraPolicyError(error)) return buildPhoneSafeCameraNotice({ restored })
  // `attempt` carries no `device`, so the default 'camera' applies.
  if (!restored) return describeDeviceError(error, attempt)
  // The cause is not shown here and `onRetry` is dropped, since a camera is on again.
  return {
    title: translate(SWITCH_TITLES.camera),
    description: translate('Your previous camera is back on.'),
  }
}
