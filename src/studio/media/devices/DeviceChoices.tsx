import { useEffect } from 'react'
import { useDevicePicker } from '@/realtime/local-media/devices/picker/useDevicePicker'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { devicesOf } from './devicesOf'

/** Keeps the choice of devices true while things are plugged in and out. The session has opened the first by itself. */
export default function DeviceChoices() {
  const studio = useStudio()
  const { canPublish } = useStudioRole()
  const { user } = studio.entry.get()
  const { changeMicrophone, changeCamera } = studio.media.get()
  const picker = useDevicePicker({ user, speakersOnly: !canPublish, changeMicrophone, changeCamera })
  useEffect(() => devicesOf(studio).patch({ picker }), [studio, picker])
  return null
}
