import { useEffect } from 'react'
import { useDevicePicker } from '@/realtime/local-media/devices/picker/useDevicePicker'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { devicesOf } from './devicesOf'

/**
 * Follows devices that are plugged in or out. The media session opens the first devices without
 * this.
 */
export default function DeviceChoices() {
  const studio = useStudio()
  const { canPublish } = useStudioRole()
  const { user } = studio.entry.get()
  const { changeMicrophone, changeCamera } = studio.media.get()
  const picker = useDevicePicker({ user, speakersOnly: !canPublish, changeMicrophone, changeCamera })
  useEffect(() => devicesOf(studio).patch({ picker }), [studio, picker])
  return null
}
