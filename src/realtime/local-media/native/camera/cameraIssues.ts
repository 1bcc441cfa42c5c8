/*
 * Turns camera failures of unknown shape into two things: a short reason for diagnostics and a
 * toast for the person. The reason is picked by a chain of tests from the most exact field to the
 * loosest, and text that matches no list is replaced by a general word. Reporting remembers each
 * message and reason pair in a set that lives as long as the module. The toast is chosen
 * separately, from the raw fields.
 */
import { recordOf, textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { captureDiagnosticMessage } from '@/lib/logging/diagnostics'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { getNativeAppVersion } from '@/lib/platform/phone/nativeAppPlugin'
import type { ShowToastOptions } from '@/lib/toasts/toast'
import { describeDeviceError } from '../../publishing/deviceErrors'

/** The engine's reason when another app holds the camera. */
const CAMERA_BUSY_REASON = 3
/** Ours, for a camera that went off because the phone refused its background. */
export const CAMERA_LOOK_FAILED = 'CAMERA_LOOK_FAILED'

/**
 * Codes in this list are reported unchanged. Any other text code falls through to the tests on
 * name and message.
 */
const NATIVE_CAMERA_ERROR_CODES = new Set([
  'CAMERA_PERMISSION_DENIED',
  'CAMERA_RECOVERY_CAPTURE_TIMEOUT',
  'PERMISSION_DENIED',
  'DEVICE_NOT_FOUND',
  'NOT_SUPPORTED',
  'NOT_READABLE',
  'CONSTRAINT_NOT_SATISFIED',
  'MEDIA_OPTION_INVALID',
  'TRACK_IS_DISABLED',
  'TRACK_STATE_UNREACHABLE',
  'WEB_SECURITY_RESTRICT',
  'ENUMERATE_DEVICES_FAILED',
  'UNEXPECTED_ERROR',
  'INVALID_OPERATION',
  'OPERATION_ABORTED',
  'INVALID_PARAMS',
  'TIMEOUT',
  'NETWORK_ERROR',
  'JOIN_SUPERSEDED',
  'NATIVE_CONNECTION_FAILED',
  'CALL_OWNERSHIP_FAILED',
])
const CAMERA_ERROR_NAMES = new Set([
  'NotAllowedError',
  'NotFoundError',
  'NotReadableError',
  'OverconstrainedError',
  'AbortError',
  'SecurityError',
  'TypeError',
  'NotSupportedError',
  'InvalidStateError',
  'TimeoutError',
  'AgoraRTCException',
])
/**
 * The first match wins, so a longer phrase must stand before its own beginning. With "not joined"
 * ahead of "not joined or invalid uid", the longer message would leave a rest that the pattern
 * rejects.
 */
const SAFE_CAMERA_MESSAGE_PREFIXES = [
  'Camera change failed',
  'Camera control failed',
  'Video effects failed',
  'startPreview failed',
  'switchCamera failed',
  'not joined or invalid uid',
  'not joined',
  'Not in a meeting',
  'left before the preview started',
  'Join replaced',
  'NativeVoice unavailable',
  'Could not read that picture',
  'Camera closed',
  'Camera permission denied',
]

/**
 * After the known start only a number in brackets may follow. "startPreview failed (-7)" passes,
 * while "startPreview failed: some detail" does not.
 */
function isSafeCameraMessage(message: string): boolean {
  const prefix = SAFE_CAMERA_MESSAGE_PREFIXES.find((start) => message.startsWith(start))
  return prefix !== undefined && /^( \(-?\d{1,6}\))?$/.test(message.slice(prefix.length))
}

/** Names a failure in a fixed vocabulary, so that no free text leaves the phone. */
export function classifyPhoneCameraError(error: unknown): string {
  const { code, reason, name, message } = recordOf(error)
  // The reason is consulted only when the code is null or undefined.
  const given = code ?? reason
  const codeText = typeof given === 'number' ? String(given) : textOf(given)
  if (NATIVE_CAMERA_ERROR_CODES.has(codeText)) return codeText
  // A numeric code such as -7 becomes "engine -7". More than six digits do not count as a code.
  if (/^-?\d{1,6}$/.test(codeText)) return `engine ${codeText}`
  if (CAMERA_ERROR_NAMES.has(textOf(name))) return textOf(name)
  // An error without a message is read itself, which covers a thrown string.
  const words = textOf(message ?? error).trim()
  if (!words) return 'unknown'
  // "unknown" means there were no words at all; "other" means there were words that are being
  // withheld.
  return isSafeCameraMessage(words) ? words : 'other'
}

const reported = new Set<string>()

/** Tells the crash reporter, without saying who it happened to; each trouble once for a page. */
export function reportPhoneCameraIssue(message: string, error: unknown): void {
  const reason = classifyPhoneCameraError(error)
  if (!isNativeApp() || reported.has(`${message}|${reason}`)) return
  // Marked before the version is fetched, so a repeat during that wait is not sent twice.
  reported.add(`${message}|${reason}`)
  const tags = { area: 'phone-camera', phone_camera_reason: reason, phone_platform: getNativePlatform() }
  void getNativeAppVersion().then((version) =>
    captureDiagnosticMessage(message, { level: 'warning', isAnonymous: true, tags: { ...tags, ...version } }),
  )
}

/** The toast for a camera that the phone refused or took away. */
export function describeCameraInterruption(error: unknown): ShowToastOptions {
  const { code, reason } = recordOf(error)
  // The busy reason is tested before the codes. It is dressed as a browser error so that the
  // device error texts can be reused.
  if (reason === CAMERA_BUSY_REASON) return describeDeviceError(new DOMException('', 'NotReadableError'))
  if (code === 'CAMERA_PERMISSION_DENIED') return describeDeviceError(new DOMException('', 'NotAllowedError'))
  // The same look could be refused again, so this text asks for another choice before the camera
  // is turned on.
  if (code === CAMERA_LOOK_FAILED) {
    return {
      title: translate('Your camera is off'),
      description: translate(
        "Your background or enhancements couldn't start on this phone. Choose another background or turn enhancements off, then turn your camera on again.",
      ),
      variant: 'destructive',
    }
  }
  return {
    title: translate('Your camera stopped'),
    description: translate(
      "Something on your phone interrupted the camera, so it's off for now. Turn it on again when you're ready.",
    ),
    variant: 'destructive',
  }
}
