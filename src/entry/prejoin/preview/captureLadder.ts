import { recordOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import { tryNativeVoice } from '@/lib/platform/nativeVoice'
import { forDevice, standardCameraConstraints } from '@/realtime/local-media/devices/cameraConstraints'
import { isConcreteId } from '@/realtime/local-media/devices/deviceEntries'
import {
  isContinuityMicLabel,
  isEarpieceMicLabel,
  isSpeakerphoneDevice,
} from '@/realtime/local-media/devices/deviceLabels'
import { getMediaDevices, listDevices, stopTracks } from '@/realtime/local-media/devices/enumerateDevices'
import {
  isAndroidApp,
  pickNonEarpieceMicrophone,
  platformPicksMicrophone,
} from '@/realtime/local-media/devices/microphoneChoice'
import { resetCaptureZoom } from '@/realtime/local-media/devices/resetCaptureZoom'
import { CAPTURE_KINDS } from '@/realtime/local-media/devices/watchDevices'
import {
  captureError,
  isCaptureStartTimeout,
  startCaptureWithTimeout,
  type CaptureKind,
} from '@/realtime/local-media/publishing/boundedCapture'
import { hasErrorName, isPermissionDeniedError } from '@/realtime/media/mediaErrors'

/**
 * The kinds to open, each with the id of its preferred device. With an empty id the browser
 * chooses.
 */
export type CaptureWish = Partial<Record<CaptureKind, string>>

/** For each kind that was asked for, its track or what stopped it. */
export type CaptureOutcome = Partial<Record<CaptureKind, { track: MediaStreamTrack } | { error: unknown }>>

const prejoinAudioConstraints = (): MediaTrackConstraints => ({
  echoCancellation: true,
  autoGainControl: true,
  noiseSuppression: isMobileRuntime(),
})

const kindsOf = (wish: CaptureWish) => CAPTURE_KINDS.filter((kind) => wish[kind] !== undefined)

const failed = (kinds: readonly CaptureKind[], error: unknown): CaptureOutcome =>
  Object.fromEntries(kinds.map((kind) => [kind, { error }]))

async function capture(wish: CaptureWish): Promise<CaptureOutcome> {
  const devices = getMediaDevices()
  if (!devices) throw captureError('NOT_SUPPORTED', 'Unable to access media devices', 'NotSupportedError')
  const constraints = {
    video: wish.camera !== undefined && forDevice(standardCameraConstraints(), wish.camera),
    audio: wish.microphone !== undefined && forDevice(prejoinAudioConstraints(), wish.microphone),
  }
  const stream = await startCaptureWithTimeout(
    kindsOf(wish),
    () => devices.getUserMedia(constraints),
    stopTracks,
  )
  await resetCaptureZoom(stream.getVideoTracks()[0])
  return Object.fromEntries(
    stream.getTracks().map((track) => [track.kind === 'video' ? 'camera' : 'microphone', { track }]),
  )
}

const CAPTURE_FAILURES = {
  both: '[PreJoin] Failed to get media stream with preferred devices',
  camera: '[PreJoin] Video-only fallback failed',
  microphone: '[PreJoin] Audio-only fallback failed',
}

/** If a preferred device is gone, the browser chooses another. */
async function captureOrDefault(wish: CaptureWish): Promise<CaptureOutcome> {
  try {
    return await capture(wish)
  } catch (error) {
    const [kind = 'camera', other] = kindsOf(wish)
    logger.warn(CAPTURE_FAILURES[other ? 'both' : kind], error)
    const hasPreference = !!(wish.camera || wish.microphone)
    if (!hasPreference || !hasErrorName(error, ['NotFoundError', 'OverconstrainedError'])) throw error
    return capture(Object.fromEntries(kindsOf(wish).map((kind) => [kind, ''])))
  }
}

/** The Android app would ask again for a kind that was just refused. */
async function kindsWorthTrying(firstError: unknown): Promise<readonly CaptureKind[]> {
  if (!isAndroidApp() || !isPermissionDeniedError(firstError)) return CAPTURE_KINDS
  const permissions = await tryNativeVoice('checkPermissions')
  return CAPTURE_KINDS.filter((kind) => !permissions || recordOf(permissions)[kind] === 'granted')
}

/**
 * Opens what can be opened: both devices with one question, else the camera alone, else the microphone alone. A device
 * that hangs ends the ladder, as each further step would hang as long. Never fails.
 */
export async function runPrejoinCaptureLadder(
  wish: CaptureWish,
  isWanted: (kind: CaptureKind) => boolean,
): Promise<CaptureOutcome> {
  const kinds = kindsOf(wish)
  try {
    return await captureOrDefault(wish)
  } catch (firstError) {
    const outcome = failed(kinds, firstError)
    if (kinds.length === 1 || isCaptureStartTimeout(firstError)) return outcome
    for (const kind of await kindsWorthTrying(firstError)) {
      if (!isWanted(kind)) continue
      const alone = await captureOrDefault({ [kind]: wish[kind] }).catch((error: unknown) =>
        failed([kind], error),
      )
      Object.assign(outcome, alone)
      if (alone[kind] && 'track' in alone[kind]) return outcome
    }
    logger.warn('[PreJoin] All media fallback attempts failed')
    return outcome
  }
}

async function captureBetterMicrophone(wrong: MediaStreamTrack): Promise<MediaStreamTrack | null> {
  const devices = await listDevices()
  if (isEarpieceMicLabel(wrong.label) && !devices.some(isSpeakerphoneDevice)) return null
  const better = pickNonEarpieceMicrophone(devices, { preferSpeakerphoneOverEarpiece: isAndroidApp() })
  if (!better || better.deviceId === wrong.getSettings().deviceId) return null
  const { microphone } = await capture({ microphone: better.deviceId })
  return microphone && 'track' in microphone ? microphone.track : null
}

/**
 * Some systems give a nearby phone's microphone or the earpiece as the default. Returns the track
 * to use instead. Returns null where the platform picks the microphone and no better one is found:
 * an open track would bind it to the wrong one.
 */
export async function avoidContinuityMicrophone(track: MediaStreamTrack, preferredId: string) {
  const avoidsEarpiece = isAndroidApp() || platformPicksMicrophone()
  const isWrong = isContinuityMicLabel(track.label) || (avoidsEarpiece && isEarpieceMicLabel(track.label))
  const wasChosen = isConcreteId(preferredId) && preferredId === track.getSettings().deviceId
  if (!isWrong || wasChosen) return track
  const better = await captureBetterMicrophone(track).catch((error: unknown) => {
    logger.warn('Prejoin: failed to avoid Continuity/earpiece mic', error)
    return null
  })
  if (!better && !platformPicksMicrophone()) return track
  track.stop()
  return better
}
