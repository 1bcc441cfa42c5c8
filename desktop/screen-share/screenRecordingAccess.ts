import type { Runtime } from '../runtime/Runtime'

const SETTINGS_PANE = 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'

/** macOS shows nothing but an empty desktop until the person allows the app to record the screen. */
export async function hasScreenRecordingAccess(runtime: Runtime): Promise<boolean> {
  if (runtime.platform !== 'darwin') return true
  const isGranted = () => runtime.systemPreferences.getMediaAccessStatus('screen') === 'granted'
  if (isGranted()) return true
  // The system asks the person, and lists the app in its settings, only after an attempt.
  await runtime.capturer
    .getSources({ types: ['screen'], thumbnailSize: { width: 1, height: 1 } })
    .catch(() => [])
  return isGranted()
}

export function openScreenRecordingSettings({ platform, openExternal }: Runtime): boolean {
  if (platform !== 'darwin') return false
  openExternal(SETTINGS_PANE).catch((error: unknown) =>
    console.warn('[desktop] Failed to open Screen Recording settings:', error),
  )
  return true
}
