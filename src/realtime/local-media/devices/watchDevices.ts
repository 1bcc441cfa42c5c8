import type { CaptureKind } from '../publishing/boundedCapture'
import { getMediaDevices } from './enumerateDevices'
import { NATIVE_AUDIO_ROUTE_EVENT } from './memory/routePreference'

/** Calls back whenever the device lists may have changed: a plug, a permission, a route, a return to the window. */
export function watchDevices(onChange: () => void, signal: AbortSignal): void {
  getMediaDevices()?.addEventListener('devicechange', onChange, { signal })
  for (const event of [NATIVE_AUDIO_ROUTE_EVENT, 'focus'])
    window.addEventListener(event, onChange, { signal })
  watchPermissions(onChange, signal)
}

export const CAPTURE_KINDS: readonly CaptureKind[] = ['camera', 'microphone']

/** Null where the browser does not tell. */
async function queryPermission(name: CaptureKind): Promise<PermissionStatus | null> {
  try {
    return await navigator.permissions.query({ name })
  } catch {
    return null
  }
}

export function watchPermissions(
  onChange: (kind: CaptureKind, state: PermissionState) => void,
  signal: AbortSignal,
) {
  for (const kind of CAPTURE_KINDS)
    void queryPermission(kind).then((status) =>
      status?.addEventListener('change', () => onChange(kind, status.state), { signal }),
    )
}
