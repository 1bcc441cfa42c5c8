import { parseJson, recordOf } from '@protocol/fields'
import { parseUrl } from '@/lib/links/parseUrl'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { REGISTRATION_SWITCH_BACK_KEY } from '../entryKeys'
import { makeDeviceId } from '../randomIds'
import { roomKeyOfAddress } from './roomKeyOfAddress'

const SWITCH_BACK_LIFETIME_MS = 10 * 60_000

/** Notes that the user asked for the registration's seat back, for the room and registration of an address. */
export function beginRegistrationSwitchBack(address: string): void {
  const room = roomKeyOfAddress(address)
  if (!room) return
  const token = parseUrl(address, window.location.href)?.searchParams.get('r')?.trim() ?? ''
  const record = { press: makeDeviceId(), token, room, until: Date.now() + SWITCH_BACK_LIFETIME_MS }
  writeStorageItem('sessionStorage', REGISTRATION_SWITCH_BACK_KEY, JSON.stringify(record))
}

export function clearRegistrationSwitchBack(): void {
  removeStorageItem('sessionStorage', REGISTRATION_SWITCH_BACK_KEY)
}

/** The id of the press that applies to this registration on the current page's room; empty when there is none. */
export function pendingSwitchBackPress(registrationToken?: string | null): string {
  const stored = readStorageItem('sessionStorage', REGISTRATION_SWITCH_BACK_KEY)
  if (stored === null) return ''
  const { press, token, room, until } = recordOf(parseJson(stored))
  if (typeof press !== 'string' || !press || !(Number(until) > Date.now())) {
    clearRegistrationSwitchBack()
    return ''
  }
  const isHere = room === roomKeyOfAddress(window.location.href)
  return isHere && token === (registrationToken?.trim() ?? '') ? press : ''
}
