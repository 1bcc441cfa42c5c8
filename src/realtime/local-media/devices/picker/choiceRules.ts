import { findDevice, isConcreteId, isPseudoDeviceId, type Devices } from '../deviceEntries'
import type { PrejoinDevicePreferences } from '../memory/deviceMemory'

/** The first of the ids that names a real device of the list; empty when none does. */
export const firstPresent = (devices: Devices, ...ids: (string | null | undefined)[]): string =>
  ids.find((id) => isConcreteId(id) && findDevice(devices, id)) ?? ''

export const pickAutomaticCamera = (cameras: Devices): string =>
  (cameras.find(({ deviceId }) => !isPseudoDeviceId(deviceId)) ?? cameras[0])?.deviceId ?? ''

/** The microphone that the tab's person wanted, not the headset that was followed for them. */
export const intendedMicrophoneOf = (tab: PrejoinDevicePreferences): string =>
  tab.microphone && tab.microphone === tab.microphoneFollowed ? tab.microphoneIntended : tab.microphone

interface ReturnFacts {
  devices: Devices
  /** The device to go back to whenever it is there. */
  desiredId: string
  selectedId: string
  /** Where to go when the selected device is gone and was not the desired one. */
  fallbackId: string
}

/** The device to be on after the list changed. A desired one that is unplugged stays selected: it may come back. */
export function applyReturnRule({ devices, desiredId, selectedId, fallbackId }: ReturnFacts): string {
  if (desiredId && desiredId === selectedId) return selectedId
  return firstPresent(devices, desiredId, selectedId) || fallbackId || selectedId
}
