/*
 * Keeps the audio route of this tab in session storage and passes it to the phone app. One setter
 * writes the preference and the intent on every call, while the marks of a choice by hand change
 * only under certain options; the two readers look at storage afresh each time.
 */
import { logger } from '@/lib/logging/logger'
import { isNativeApp } from '@/lib/platform/device'
import { callNativePlugin } from '@/lib/platform/nativePlugins'
import { readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import type { AudioRouteKind } from '../deviceLabels'

/** On the window, when the phone app's sound takes another way. */
export const NATIVE_AUDIO_ROUTE_EVENT = 'halvo:native-audio-route-change'

const BLUETOOTH_PREFERRED_KEY = 'halvo-bluetooth-preferred'
const ROUTE_INTENT_KEY = 'halvo-route-intent'
const MANUAL_NON_BLUETOOTH_KEY = 'halvo-manual-non-bluetooth'
const MANUAL_ROUTE_INTENT_KEY = 'halvo-manual-route-intent'

export const readRouteIntent = (): string => readStorageItem('sessionStorage', ROUTE_INTENT_KEY) ?? ''

/** Whether the person chose, by hand, a route that is not Bluetooth. */
export const isManualNonBluetooth = (): boolean =>
  readStorageItem('sessionStorage', MANUAL_NON_BLUETOOTH_KEY) === 'true'

function keep(key: string, value: string | null) {
  if (value === null) removeStorageItem('sessionStorage', key)
  else writeStorageItem('sessionStorage', key, value)
}

interface RouteOptions {
  routeIntent?: AudioRouteKind | null
  manual?: boolean
  resetManualOverride?: boolean
}

/** Keeps the route for this tab and hands it to the phone app. Never fails. */
export async function setBluetoothRoutePreference(preferBluetooth: boolean, options: RouteOptions = {}) {
  const routeIntent = options.routeIntent ?? (preferBluetooth ? 'bluetooth' : 'auto')
  keep(BLUETOOTH_PREFERRED_KEY, String(preferBluetooth))
  keep(ROUTE_INTENT_KEY, routeIntent)
  // By hand, false stores the non-Bluetooth mark as 'true'. An automatic call with false and no
  // reset touches neither mark, so the person's earlier choice outlives it.
  if (options.manual) {
    keep(MANUAL_NON_BLUETOOTH_KEY, String(!preferBluetooth))
    // 'auto' names no particular route, so an earlier manual intent is removed, not overwritten.
    keep(MANUAL_ROUTE_INTENT_KEY, routeIntent === 'auto' ? null : routeIntent)
  } else if (options.resetManualOverride) {
    keep(MANUAL_NON_BLUETOOTH_KEY, null)
    keep(MANUAL_ROUTE_INTENT_KEY, null)
  } else if (preferBluetooth) keep(MANUAL_NON_BLUETOOTH_KEY, null)
  // Outside the phone app the stored values are the whole effect.
  if (!isNativeApp()) return
  await callNativePlugin('NativeMeeting', 'setBluetoothRoutePreferred', {
    preferBluetooth,
    routeIntent,
  }).catch((error: unknown) => logger.warn('[MeetingService] setBluetoothRoutePreferred failed:', error))
}
