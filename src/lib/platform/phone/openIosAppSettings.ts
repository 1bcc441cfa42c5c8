import { logger } from '@/lib/logging/logger'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'

/** Opens the system's settings of the phone app, where a refused camera or microphone can be allowed. iOS only. */
export function openIosAppSettings(): boolean {
  if (!isNativeApp() || getNativePlatform() !== 'ios') return false
  try {
    window.location.href = 'app-settings:'
    return true
  } catch (error) {
    logger.warn('[PhoneApp] Failed to open app settings:', error instanceof Error ? error.message : error)
    return false
  }
}
