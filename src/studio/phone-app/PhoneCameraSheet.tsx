/*
 * Feeds the camera dialog from two live sources: the chosen background from the devices, and the
 * camera's state from the media session.
 */
import { useLive } from '@/lib/live/useLive'
import { PhoneCameraControlsDialog } from '@/realtime/local-media/native/camera/PhoneCameraControlsDialog'
import { devicesOf } from '../media/devices/devicesOf'
import type { DialogProps } from '../places/Place'
import { useStudio, useStudioRole } from '../state/useStudio'

/** The phone's camera controls, for the session's camera. */
export default function PhoneCameraSheet(dialog: DialogProps) {
  const studio = useStudio()
  const { hasStanding } = useStudioRole()
  const { background } = useLive(devicesOf(studio))
  // A camera that is still starting is passed on as off, so the dialog treats it as on only once
  // it runs.
  const camera = useLive(studio.media, ({ isCameraOn, cameraStarting, backgroundStatus }) => ({
    isCameraOn: isCameraOn && !cameraStarting,
    backgroundStatus,
  }))
  return (
    <PhoneCameraControlsDialog
      {...dialog}
      {...camera}
      background={background ?? undefined}
      canUploadBackground={hasStanding}
    />
  )
}
