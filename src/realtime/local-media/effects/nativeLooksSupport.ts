import { createLive } from '@/lib/live/Live'
import { isNativeVideoEnabled } from '@/lib/platform/nativeVoice'
import { isBuildFeatureEnabled } from '@/lib/settings/features'

/** Whether the phone's engine can draw backgrounds; null until its first look has told. */
export const nativeBackgroundSupport = createLive<boolean | null>(null)

export const areNativeCameraLooksEnabled = (): boolean =>
  isBuildFeatureEnabled('NATIVE_CAMERA_LOOKS') && isNativeVideoEnabled()

export const getNativeCameraLooksSupportCached = (): boolean | null =>
  areNativeCameraLooksEnabled() && nativeBackgroundSupport.get()

/** Returns what is known now: the engine tells more only once its camera runs. */
export const checkNativeCameraLooksSupport = async (): Promise<boolean | null> =>
  getNativeCameraLooksSupportCached()
