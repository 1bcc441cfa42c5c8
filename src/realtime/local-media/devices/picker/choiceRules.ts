import { findDevice, isConcreteId, isPseudoDeviceId, type DeviceList } from '../deviceEntries'

/** The first of the ids that names a real device of the list; empty when none does. */
export const firstConnected = (devices: DeviceList, ...ids: (string | null | undefined)[]): string =>
  ids.find((id) => isConcreteId(id) && findDevice(devices, id)) ?? ''

export const pickAutomaticCamera = (cameras: DeviceList): string =>
  (cameras.find(({ deviceId }) => !isPseudoDeviceId(deviceId)) ?? cameras[0])?.deviceId ?? ''

interface ReturnFacts {
  devices: DeviceList
  /** The device to go back to whenever it is there. */
  desiredId: string
  selectedId: string
  /** Where to go when the selected device is gone and was not the desired one. */
  fallbackId: string
}

/** The device to be on after the list changed. A desired one that is unplugged stays selected: it may come back. */
export function applyReturnRule({ devices, desiredId, selectedId, fallbackId }: ReturnFacts): string {
  if (desiredId && desiredId === selectedId) return selectedId
  return firstConnected(devices, desiredId, selectedId) || fallbackId || selectedId
}
