import { getNativePlatform } from '@/lib/platform/device'
import { NativeVoiceClient, type CameraCapabilities } from '../bridge/NativeVoiceClient'

/** More than this only enlarges pixels. */
export const NATIVE_CAMERA_ZOOM_MAX = 2

export interface CameraControls {
  zoom: number
  torch: boolean
  /** From −1 to 1. */
  exposure: number
}

const UNTOUCHED: CameraControls = { zoom: 1, torch: false, exposure: 0 }
let controls = UNTOUCHED

export const getNativeCameraControls = (): CameraControls => controls

/** Another lens starts untouched. */
export function resetNativeCameraControls(): void {
  controls = UNTOUCHED
}

const exposureStepsOf = ({ exposureStep = 0 }: CameraCapabilities) =>
  exposureStep > 0 ? Math.floor(1 / exposureStep + 1e-9) : 0

export const isNativeExposureSupported = (capabilities: CameraCapabilities): boolean =>
  !!capabilities.exposure && (getNativePlatform() === 'ios' || exposureStepsOf(capabilities) > 0)

/** The slider spans one stop each way; the engines count in shares of their own ranges. */
const toEngineExposure = (exposure: number, capabilities: CameraCapabilities) =>
  getNativePlatform() === 'ios' ? exposure / 8 : Math.round(exposure * exposureStepsOf(capabilities)) / 20

/** Moves the lens, and remembers what it took. */
export async function setNativeCameraControl(
  change: Partial<CameraControls>,
  capabilities: CameraCapabilities,
): Promise<void> {
  const { exposure } = change
  await NativeVoiceClient.setCameraControl({
    ...change,
    ...(exposure !== undefined && { exposure: toEngineExposure(exposure, capabilities) }),
  })
  controls = { ...controls, ...change }
}
