import { listOf, textOf } from '@protocol/fields'
import { isMobileRuntime } from '@/lib/platform/device'
import {
  readStorageItem,
  readStoredRecord,
  removeStorageItem,
  writeStorageItem,
} from '@/lib/platform/storage'
import type { CaptureKind } from '../../publishing/boundedCapture'
import {
  audioInputsOf,
  findDevice,
  isConcreteDevice,
  isConcreteId,
  micSourceDeviceId,
  type DeviceEntry,
  type DeviceList,
} from '../deviceEntries'

const KNOWN_INPUTS_KEY = 'halvo-known-microphones'
const PINNED_KEY = 'halvo-pinned-microphone'
const TAB_DEVICES_KEY = 'halvo-devices'
const MAX_KNOWN_INPUTS = 50

/** The microphones that were there at earlier choices on this device; null before the first. */
export function knownInputIds(): readonly string[] | null {
  const ids = listOf(readStoredRecord('localStorage', KNOWN_INPUTS_KEY).ids).map(textOf)
  return ids.length > 0 ? ids : null
}

/** The microphone last chosen by hand on a computer, if plugged in. No new headset replaces it. */
export const pinnedMicrophone = (devices: DeviceList): DeviceEntry | null =>
  findDevice(audioInputsOf(devices), readStorageItem('localStorage', PINNED_KEY)) ?? null

/** Notes the microphones that are there: from now on, none of them is new. */
export function rememberInputs(inputs: DeviceList): void {
  const present = audioInputsOf(inputs).filter(isConcreteDevice).map(micSourceDeviceId)
  const ids = [...new Set([...present, ...(knownInputIds() ?? [])])].slice(0, MAX_KNOWN_INPUTS)
  writeStorageItem('localStorage', KNOWN_INPUTS_KEY, JSON.stringify({ ids }))
}

/** Notes a choice by hand. */
export function rememberMicrophoneChoice(
  id: string,
  inputs: DeviceList,
  { keepChoice = !isMobileRuntime() } = {},
): void {
  rememberInputs(inputs)
  if (keepChoice && isConcreteId(id)) writeStorageItem('localStorage', PINNED_KEY, id)
  else removeStorageItem('localStorage', PINNED_KEY)
}

/** The devices that this tab uses, from the prejoin screen on; empty texts for what is not known. */
export interface PrejoinDevicePreferences {
  camera: string
  cameraLabel: string
  microphone: string
  /** A camera that replaces the wanted one, and the wanted one. */
  cameraFollowed: string
  cameraIntended: string
  /** A microphone that was taken automatically (a headset or a replacement), and the wanted one. */
  microphoneFollowed: string
  microphoneIntended: string
}

/** The device that the user of this tab wanted, not one that was taken automatically. */
export const intendedDeviceOf = (tab: PrejoinDevicePreferences, kind: CaptureKind): string =>
  tab[kind] && tab[kind] === tab[`${kind}Followed`] ? tab[`${kind}Intended`] : tab[kind]

export function readTabDevices(): PrejoinDevicePreferences {
  const stored = readStoredRecord('sessionStorage', TAB_DEVICES_KEY)
  return {
    camera: textOf(stored.camera),
    cameraLabel: textOf(stored.cameraLabel),
    microphone: textOf(stored.microphone),
    cameraFollowed: textOf(stored.cameraFollowed),
    cameraIntended: textOf(stored.cameraIntended),
    microphoneFollowed: textOf(stored.microphoneFollowed),
    microphoneIntended: textOf(stored.microphoneIntended),
  }
}

/** Replaces the tab's record. */
export function writeTabDevices(devices: Partial<PrejoinDevicePreferences>): void {
  writeStorageItem('sessionStorage', TAB_DEVICES_KEY, JSON.stringify(devices))
}

/** Changes some fields of the tab's record. */
export function mergeTabDevices(changes: Partial<PrejoinDevicePreferences>): void {
  writeTabDevices({ ...readStoredRecord('sessionStorage', TAB_DEVICES_KEY), ...changes })
}
