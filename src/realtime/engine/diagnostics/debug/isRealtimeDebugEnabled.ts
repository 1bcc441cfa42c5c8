/*
 * Decides whether debugging is on from a window flag, the address's `debug` parameter and a stored
 * switch, which the parameter sets or removes.
 */
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'

const STORAGE_KEY = 'halvoDebugAgora'

declare global {
  interface Window {
    __halvoAgoraDebug?: unknown
  }
}

/** Whether this browser was switched to debugging: `?debug=1` lasts until `?debug=0`. */
export function isRealtimeDebugEnabled(): boolean {
  if (typeof window === 'undefined') return false
  if (window.__halvoAgoraDebug === true) return true
  const asked = new URLSearchParams(location.search).get('debug') ?? ''
  const isAskedFor = ['agora', '1', 'true'].includes(asked)
  if (isAskedFor) writeStorageItem('localStorage', STORAGE_KEY, '1')
  if (['off', '0'].includes(asked)) removeStorageItem('localStorage', STORAGE_KEY)
  // The request itself counts too, so this visit is switched on whether or not the write took
  // effect.
  return isAskedFor || readStorageItem('localStorage', STORAGE_KEY) === '1'
}
