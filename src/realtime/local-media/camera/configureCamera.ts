import { logger } from '@/lib/logging/logger'
import { isMobileRuntime } from '@/lib/platform/device'
import type { MediaEngine } from '@/realtime/media/MediaEngine'
import { errorMessageOf } from '@/realtime/media/mediaErrors'
import type { LocalVideoTrack } from '@/realtime/media/tracks'
import { cameraLongEdge } from '@/realtime/settings/studioSettings'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'
import { standardCameraConstraints } from '../devices/cameraConstraints'
import { computeEncoderConfig } from '../surfaces/encoderSizing'
import { getOriginMediaStreamTrack, getTrackDimensions, isTrackLive } from '../surfaces/trackTools'
import { applyMobileCameraPolicy } from './phoneCameraPolicy'
import type { ThermalLevel } from './thermalCaps'

const FIRST_PICTURES_MS = 5_000

const warn = (message: string) => (error: unknown) => logger.warn(message, errorMessageOf(error))

async function sizeEncoder(track: LocalVideoTrack) {
  const { width, height } = getTrackDimensions(getOriginMediaStreamTrack(track))
  const maxLongEdge = cameraLongEdge(studioSettings.get())
  await track
    .setEncoderConfiguration(computeEncoderConfig({ width, height, maxLongEdge, sizeToSource: true }))
    .catch(warn('[Agora] Failed to apply adaptive encoder config:'))
}

/** Sets how a fresh camera is sent: on a computer by the settings, on a phone by its heat. Only a phone can fail. */
export async function configureCamera(
  track: LocalVideoTrack,
  getThermalLevel: () => ThermalLevel,
): Promise<void> {
  await track.setOptimizationMode('motion').catch(warn('[Agora] Failed to set optimization mode:'))
  await (isMobileRuntime() ? applyMobileCameraPolicy(track, getThermalLevel) : sizeEncoder(track))
}

/** Brings a computer's running camera to the resolution of the settings. */
export async function applyCameraResolution(track: LocalVideoTrack): Promise<void> {
  if (isMobileRuntime()) return
  await getOriginMediaStreamTrack(track)
    ?.applyConstraints(standardCameraConstraints())
    .catch(warn('[Agora] Failed to change the camera resolution:'))
  await sizeEncoder(track)
}

/** Notes in the log a camera that has opened and gives no pictures. */
export async function warnIfInactive(media: MediaEngine, track: LocalVideoTrack): Promise<void> {
  const isActive = await media
    .checkVideoTrackIsActive?.(track, FIRST_PICTURES_MS)
    .catch(warn('[Agora] Failed to validate camera activity:'))
  if (isActive === false && isTrackLive(track))
    logger.warn('[Agora] Local camera track appears inactive after initialization.')
}
