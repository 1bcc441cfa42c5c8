import { getPhoneCameraConstraints, isMobileRuntime } from '@/lib/platform/device'
import { cameraLongEdge } from '@/realtime/settings/studioSettings'
import { studioSettings } from '@/realtime/settings/studioSettingsStore'

/** What a preview asks of the camera. The session may take that capture over, so it has the size that is sent. */
export function standardCameraConstraints(): MediaTrackConstraints {
  if (isMobileRuntime())
    return { facingMode: 'user', ...getPhoneCameraConstraints(), frameRate: { ideal: 24, max: 30 } }
  const width = cameraLongEdge(studioSettings.get())
  return {
    width: { ideal: width },
    height: { ideal: Math.round((width * 9) / 16) },
    frameRate: { ideal: 30, max: 30 },
  }
}

/** The same constraints for one device and no other; without an id, for whichever the browser picks. */
export const forDevice = (constraints: MediaTrackConstraints, deviceId: string | null | undefined) =>
  deviceId ? { ...constraints, deviceId: { exact: deviceId } } : constraints
