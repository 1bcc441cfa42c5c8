import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { REGISTRATION_DEVICE_KEY } from '../entryKeys'
import { makeDeviceId } from '../randomIds'
import { pendingSwitchBackPress } from './registrationSwitchBack'

/** What every request at a room's door says about the device. */
export interface RegistrationDeviceFields {
  registrationDevice: string
  /** The address asks to move the seat to this device. */
  registrationSwitch?: string
  /** The press that asked for the seat back. */
  registrationSwitchBack?: string
}

const DEVICE_ID = /^[\w-]{22,128}$/

/** For browsers that keep nothing: one id as long as the page lives. */
let idOfThisPage = ''

/** The id by which a webinar registration's seat knows this browser. */
export function getRegistrationDeviceId(): string {
  const stored = readStorageItem('localStorage', REGISTRATION_DEVICE_KEY) ?? ''
  if (DEVICE_ID.test(stored)) return stored
  idOfThisPage ||= makeDeviceId()
  writeStorageItem('localStorage', REGISTRATION_DEVICE_KEY, idOfThisPage)
  return idOfThisPage
}

export function registrationDeviceFields(registrationToken?: string | null): RegistrationDeviceFields {
  const registrationSwitch = new URLSearchParams(window.location.search).get('switch')?.trim()
  const registrationSwitchBack = pendingSwitchBackPress(registrationToken)
  return {
    registrationDevice: getRegistrationDeviceId(),
    ...(registrationSwitch ? { registrationSwitch } : {}),
    ...(registrationSwitchBack ? { registrationSwitchBack } : {}),
  }
}
