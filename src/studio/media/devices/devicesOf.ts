import { useEffect } from 'react'
import type { RoomBackground } from '@/components/backgrounds/useRoomBackground'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import type { DevicePicker } from '@/realtime/local-media/devices/picker/DevicePicker'
import { settledOf } from '../../state/settledOf'
import { studioPart } from '../../state/studioPart'
import { useStudio } from '../../state/useStudio'

interface StudioDevices {
  picker: DevicePicker | null
  background: RoomBackground | null
}

/** The page's device picker and camera background, for the menus and the settings dialog; null until they are there. */
export const devicesOf = studioPart(() => createLiveRecord<StudioDevices>({ picker: null, background: null }))

/**
 * The same for a menu or dialog that lists devices. If it opens before the page has joined, the
 * devices are loaded at once.
 */
export function useDevices(): StudioDevices {
  const studio = useStudio()
  useEffect(() => settledOf(studio).set(true), [studio])
  return useLive(devicesOf(studio))
}
