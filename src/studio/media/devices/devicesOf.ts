import type { RoomBackground } from '@/components/backgrounds/useRoomBackground'
import { createLiveRecord } from '@/lib/live/Live'
import type { DevicePicker } from '@/realtime/local-media/devices/picker/DevicePicker'
import { studioPart } from '../../state/studioPart'

interface StudioDevices {
  picker: DevicePicker | null
  background: RoomBackground | null
}

/** The page's device picker and camera background, for the menus and the settings dialog; null until they are there. */
export const devicesOf = studioPart(() => createLiveRecord<StudioDevices>({ picker: null, background: null }))
