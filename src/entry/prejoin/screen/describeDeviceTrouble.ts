/*
 * Turns the errors of the camera and the microphone into sentences for the person. `troubleOf`
 * sorts an error into one of five cases, and the case picks the title and the help from
 * `TROUBLES`. If both devices fail in the same way they share one message, otherwise each gets its
 * own. The results are still untranslated, so the caller has to pass them through the translation.
 */
import { text } from '@/lib/language/translate'
import { isNativeShellHost } from '@/lib/platform/hostKind'
import { CAPTURE_KINDS } from '@/realtime/local-media/devices/watchDevices'
import { isCaptureStartTimeout, type CaptureKind } from '@/realtime/local-media/publishing/boundedCapture'
import { NO_CAPTURE_HELP } from '@/realtime/media/captureHelp'
import { hasErrorName, isDeviceNotFoundError, isPermissionDeniedError } from '@/realtime/media/mediaErrors'
import type { PreviewDevice } from '../preview/previewState'

/** Whole sentences for each case: in other languages the device's name changes the words around it. */
const TROUBLES = {
  refused: {
    camera: text('Your camera is blocked'),
    microphone: text('Your microphone is blocked'),
    both: text('Your camera and microphone are blocked'),
    help: text('Open the site settings beside the address bar, allow access, then try again.'),
  },
  missing: {
    camera: text('No camera found'),
    microphone: text('No microphone found'),
    both: text('No camera or microphone found'),
    help: text('Plug it in and it will start by itself.'),
  },
  hanging: {
    camera: text('Your camera is not responding'),
    microphone: text('Your microphone is not responding'),
    both: text('Your camera or microphone is not responding'),
    help: text('Unplug it and plug it in again, or pick a different one.'),
  },
  unsupported: {
    camera: text("This page can't use a camera"),
    microphone: text("This page can't use a microphone"),
    both: text("This page can't use a camera or microphone"),
    help: NO_CAPTURE_HELP,
  },
  busy: {
    camera: text("Couldn't start your camera"),
    microphone: text("Couldn't start your microphone"),
    both: text("Couldn't start your camera and microphone"),
    help: text('Close other apps or tabs that use it, or pick a different one.'),
  },
}

/**
 * Replaces the help for refused access in the native shell, where the advice about the address bar
 * doesn't fit.
 */
const HELP_IN_APP = text('Allow access for this app in your system’s privacy settings, then try again.')
const SWITCH_FAILED = {
  camera: text("Couldn't switch camera"),
  microphone: text("Couldn't switch microphone"),
}

/**
 * The first match wins, and `busy` takes whatever no other check recognizes, so a new case needs
 * its check above the last line.
 */
function troubleOf(error: unknown): keyof typeof TROUBLES {
  if (isPermissionDeniedError(error)) return 'refused'
  if (isDeviceNotFoundError(error)) return 'missing'
  if (isCaptureStartTimeout(error)) return 'hanging'
  return hasErrorName(error, ['NotSupportedError']) ? 'unsupported' : 'busy'
}

export interface DeviceTrouble {
  title: string
  help: string
  /**
   * False while an earlier track is still there: then a switch to another device failed, not the
   * start.
   */
  canRetry: boolean
}

/** What to say of devices that the browser or the system refuses: sentences to translate. */
export const describeBlockedDevice = (subject: CaptureKind | 'both'): Omit<DeviceTrouble, 'canRetry'> => ({
  title: TROUBLES.refused[subject],
  help: isNativeShellHost() ? HELP_IN_APP : TROUBLES.refused.help,
})

/** What is wrong with the devices that are switched on, and what to do: sentences to translate. */
export function describeDeviceTrouble(devices: Record<CaptureKind, PreviewDevice>): DeviceTrouble[] {
  // A device that is switched off or just opening is left out, even if it still carries an old
  // error.
  const failed = CAPTURE_KINDS.filter(
    (kind) => devices[kind].isWanted && devices[kind].error && !devices[kind].isOpening,
  )
  const describe = (kind: CaptureKind, subject: CaptureKind | 'both' = kind): DeviceTrouble => {
    const { error, track } = devices[kind]
    const trouble = troubleOf(error)
    // Refused access takes the detour because its help depends on the host the page runs in; the
    // other cases have one fixed help.
    const { help } = trouble === 'refused' ? describeBlockedDevice(subject) : TROUBLES[trouble]
    // With a track the title speaks of the failed switch, while the help still follows the error.
    // A missing microphone gives "No microphone found" without a track, but "Couldn't switch
    // microphone" with one.
    return { title: track ? SWITCH_FAILED[kind] : TROUBLES[trouble][subject], help, canRetry: !track }
  }
  const { camera, microphone } = devices
  // Both must have failed, neither may have a track, and the cases must match. Two refusals give
  // one entry, "Your camera and microphone are blocked"; a refused camera and a missing microphone
  // give two. A track on either side also keeps them apart, since the titles then differ.
  const isShared =
    failed.length === 2 &&
    !camera.track &&
    !microphone.track &&
    troubleOf(camera.error) === troubleOf(microphone.error)
  // `camera` stands for both here: the case is the same and neither has a track, so help and
  // `canRetry` come out alike.
  return isShared ? [describe('camera', 'both')] : failed.map((kind) => describe(kind))
}
