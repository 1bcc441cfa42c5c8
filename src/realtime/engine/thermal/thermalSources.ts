/*
 * Supplies the device's heat from outside the engine: a state forced by a tester, a state asked of
 * the native plugin, or changes that the plugin announces. The two native functions first ask
 * whether the plugin is available and do nothing without it. Native answers pass through the field
 * helpers before they are handed on, so callers get a number or null.
 */
import { numberOrNull, recordOf, textOf } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { callNativePlugin, getNativeRuntime, isNativePluginAvailable } from '@/lib/platform/nativePlugins'
import { readStorageItem } from '@/lib/platform/storage'

const PLUGIN = 'AudioSession'

declare global {
  interface Window {
    __halvoForceThermal?: unknown
  }
}

/** A thermal state that a tester forces; null for none. */
export function readThermalOverride(): number | null {
  // The order is the precedence: window, then address, then storage. Empty values go before the
  // conversion, because Number turns null and an empty string into 0, which would force a cool
  // device.
  const forced = [
    window.__halvoForceThermal,
    new URLSearchParams(location.search).get('forceThermal'),
    readStorageItem('localStorage', 'halvoForceThermal'),
  ]
    .filter((value) => value !== undefined && value !== null && value !== '')
    .map(Number)
  // An unusable value does not block the next source: 7 on the window and 2 in the address give 2.
  // A forced 0 is a real answer, which ?? keeps.
  return forced.find((state) => [0, 1, 2, 3].includes(state)) ?? null
}

/** What the phone app says of the device's heat; null in a browser. */
export async function readNativeThermalState(): Promise<number | null> {
  if (!isNativePluginAvailable(PLUGIN)) return null
  return numberOrNull(recordOf(await callNativePlugin(PLUGIN, 'getThermalState').catch(() => null)).state)
}

interface NativeListeners {
  onThermalStateChanged?: (state: number | null) => void
  onAudioRouteChanged?: (change: { kind: string; reason?: number }) => void
}

/** Hears the phone app's events until the signal aborts; nothing in a browser. */
export function watchNativeThermalAndAudioRoute(
  { onThermalStateChanged, onAudioRouteChanged }: NativeListeners,
  signal: AbortSignal,
): void {
  if (!isNativePluginAvailable(PLUGIN)) return
  async function listen(event: string, hear: (details: Record<string, unknown>) => void) {
    try {
      // Adding a listener takes time, so the signal may abort before the handle exists. Events
      // that still arrive after the abort are dropped in the callback.
      const handle = await getNativeRuntime()?.addPluginListener(
        PLUGIN,
        event,
        (details) => signal.aborted || hear(recordOf(details)),
      )
      const remove = () => void handle?.remove().catch(() => {})
      // A signal that has already aborted does not fire the event again, so the listener must be
      // removed here.
      if (signal.aborted) remove()
      else signal.addEventListener('abort', remove)
    } catch (error) {
      logger.debug(`[thermalState] ${event} listener unavailable:`, error)
    }
  }
  if (onThermalStateChanged)
    void listen('thermalStateChanged', ({ state }) => onThermalStateChanged(numberOrNull(state)))
  if (onAudioRouteChanged) {
    void listen('audioRouteChanged', ({ kind, reason }) =>
      onAudioRouteChanged({ kind: textOf(kind), reason: numberOrNull(reason) ?? undefined }),
    )
  }
}
