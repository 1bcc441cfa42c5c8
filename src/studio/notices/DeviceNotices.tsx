import { BlockedDeviceNotice } from './BlockedDeviceNotice'
import { CaptureDeviceNotice } from './CaptureDeviceNotice'
import { DarkCameraNotice } from './DarkCameraNotice'

/** What is wrong with the own microphone and camera. */
export default function DeviceNotices() {
  return (
    <>
      <BlockedDeviceNotice />
      <CaptureDeviceNotice />
      <DarkCameraNotice />
    </>
  )
}
