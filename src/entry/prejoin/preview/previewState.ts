import {
  findDevice,
  isConcreteId,
  resolvePseudoDevice,
  type DeviceLists,
  type DeviceList,
} from '@/realtime/local-media/devices/deviceEntries'
import { isPermissionDeniedError } from '@/realtime/media/mediaErrors'

/** The camera or the microphone of the preview. */
export interface PreviewDevice {
  /** Whether the device is switched on. */
  readonly isWanted: boolean
  /** The person moved the switch, so no default moves it any more. */
  readonly isTouched: boolean
  readonly isOpening: boolean
  readonly track: MediaStreamTrack | null
  /** Why the last attempt failed; with a track, that was an attempt to switch to another device. */
  readonly error: unknown
  /** The entry of the list that is in use or, while off, will be. */
  readonly deviceId: string
}

export interface PreviewState extends DeviceLists {
  readonly camera: PreviewDevice
  readonly microphone: PreviewDevice
}

export type PrejoinDeviceState = 'granted' | 'off' | 'pending' | 'denied' | 'unavailable'

/** How a device stands, for its dot and its help. */
export function resolveDeviceState({ isWanted, isOpening, track, error }: PreviewDevice): PrejoinDeviceState {
  if (!isWanted) return 'off'
  if (track) return 'granted'
  if (isOpening || !error) return 'pending'
  return isPermissionDeniedError(error) ? 'denied' : 'unavailable'
}

/** Whether the person enters with the device on: one that is still opening counts, one that failed does not. */
export const isDeviceOn = (device: PreviewDevice): boolean =>
  ['granted', 'pending'].includes(resolveDeviceState(device))

/** The id to select for a live track. A default device counts as the real one behind it. */
export function pickEntryForTrack(track: MediaStreamTrack, entries: DeviceList, preferredId: string): string {
  const liveId = track.getSettings().deviceId
  if (!liveId) return preferredId
  const live = resolvePseudoDevice(liveId, entries) ?? findDevice(entries, liveId)
  const preferred = isConcreteId(preferredId) ? findDevice(entries, preferredId) : undefined
  const isSameDevice = !!preferred?.groupId && preferred.groupId === live?.groupId
  return isSameDevice ? preferredId : (live?.deviceId ?? liveId)
}
