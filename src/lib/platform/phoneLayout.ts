import { hasCoarsePointer } from '@/lib/look/mediaQueries'
import { readStorageItem } from './storage'

const PHONE_BELOW_PX = 600

/** A switch for those who test: a flag on the window, a parameter of the address, or a stored "1". */
function isSwitchedOn(name: string, parameter: string): boolean {
  if (typeof window === 'undefined') return false
  const value = new URLSearchParams(window.location.search).get(parameter)
  return (
    Reflect.get(window, `__${name}`) === true ||
    value === '1' ||
    value === 'true' ||
    readStorageItem('localStorage', name) === '1'
  )
}

const isPhoneForced = (): boolean => isSwitchedOn('halvoForcePhone', 'phone')

export const shouldSkipJoinIntro = (): boolean => isSwitchedOn('halvoSkipJoinIntro', 'skipIntro')

/** Whether this is a phone, by its small screen and its touch: turning it or sizing a window changes nothing. */
export function isPhoneDevice(): boolean {
  if (typeof window === 'undefined') return false
  if (isPhoneForced()) return true
  const shorterSide =
    Math.min(window.screen.width, window.screen.height) || Math.min(window.innerWidth, window.innerHeight)
  return shorterSide < PHONE_BELOW_PX && hasCoarsePointer()
}
