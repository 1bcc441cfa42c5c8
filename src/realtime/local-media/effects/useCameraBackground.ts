/*
 * Connects the shared room background hook to the camera this device uses. Each constant bundles
 * the support checks of one kind of camera, and the hook picks one of them on every render and
 * passes it on with the caller's options.
 */
import {
  useRoomBackground,
  type CameraSupport,
  type RoomBackground,
  type RoomBackgroundOptions,
} from '@/components/backgrounds/useRoomBackground'
import { withChangedSettings } from '../devices/memory/useAccountStudioSettings'
import {
  canUseWebCameraEffects,
  checkBackgroundSupport,
  getBackgroundSupportCached,
  isGraphicsAccelerationMissing,
} from './effectSupport'
import {
  areNativeCameraLooksEnabled,
  checkNativeCameraLooksSupport,
  getNativeCameraLooksSupportCached,
} from './nativeLooksSupport'

const WEB_CAMERA: CameraSupport = {
  known: getBackgroundSupportCached,
  check: checkBackgroundSupport,
  isGraphicsMissing: isGraphicsAccelerationMissing,
}

const PHONE_CAMERA: CameraSupport = {
  known: getNativeCameraLooksSupportCached,
  check: checkNativeCameraLooksSupport,
  isGraphicsMissing: () => false,
  isPhone: true,
}

/** The background of a screen that shows the own camera: apply its `choice` once it is `ready`. */
export function useCameraBackground({
  enabled = true,
  ...options
}: Omit<RoomBackgroundOptions, 'camera'>): RoomBackground {
  // A phone without native looks gets the web camera's checks but stays disabled, because web
  // effects are refused on mobile.
  const isPhone = areNativeCameraLooksEnabled()
  return useRoomBackground({
    ...options,
    currentUser: withChangedSettings(options.currentUser),
    enabled: enabled && (isPhone || canUseWebCameraEffects()),
    camera: isPhone ? PHONE_CAMERA : WEB_CAMERA,
  })
}
