import {
  useRoomBackground,
  type CameraSupport,
  type RoomBackground,
  type RoomBackgroundOptions,
} from '@/components/backgrounds/useRoomBackground'
import {
  canUseWebCameraEffects,
  checkBackgroundSupport,
  getBackgroundSupportCached,
  isGraphicsAccelerationMissing,
} from './effectSupport'

const WEB_CAMERA: CameraSupport = {
  known: getBackgroundSupportCached,
  check: checkBackgroundSupport,
  isGraphicsMissing: isGraphicsAccelerationMissing,
}

/** The background of a screen that shows the own camera: apply its `choice` once it is `ready`. */
export function useCameraBackground({
  enabled = true,
  ...options
}: Omit<RoomBackgroundOptions, 'camera'>): RoomBackground {
  return useRoomBackground({ ...options, enabled: enabled && canUseWebCameraEffects(), camera: WEB_CAMERA })
}
