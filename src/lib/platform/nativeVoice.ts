import { logger } from '@/lib/logging/logger'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { callNativePlugin, isNativePluginAvailable } from '@/lib/platform/nativePlugins'
import { readStorageItem } from '@/lib/platform/storage'
import { isBuildFeatureEnabled } from '@/lib/settings/features'

export const NATIVE_CALL_TIMEOUT_MS = 8000
/** Long, because the person has to answer the system's question before a screen capture starts. */
export const NATIVE_SCREEN_CAPTURE_TIMEOUT_MS = 180_000

export type NativeMediaPluginName = 'NativeMeeting' | 'NativeVoice'

function findNativeMediaPlugin(): NativeMediaPluginName | null {
  if (!isNativeApp()) return null
  return (['NativeMeeting', 'NativeVoice'] as const).find(isNativePluginAvailable) ?? null
}

/** The phone app's media engine, fixed for the life of the page; null in a browser and in the desktop shell. */
export const NATIVE_MEDIA_PLUGIN = findNativeMediaPlugin()

/** Whether the page itself has to ask the phone for microphone, Bluetooth and camera before joining. */
export const NATIVE_PERMISSION_PREP =
  NATIVE_MEDIA_PLUGIN === 'NativeMeeting' ||
  (NATIVE_MEDIA_PLUGIN === 'NativeVoice' && getNativePlatform() === 'android')

export type NativeVoiceUnavailableReason = 'plugin-unavailable' | 'feature-disabled' | 'device-disabled'

/** Why the phone's own voice engine is not used here; null when it is. */
export function getNativeVoiceUnavailableReason(): NativeVoiceUnavailableReason | null {
  if (!NATIVE_MEDIA_PLUGIN) return 'plugin-unavailable'
  if (!isBuildFeatureEnabled('NATIVE_VOICE')) return 'feature-disabled'
  return readStorageItem('localStorage', 'halvo.nativeVoice') === 'off' ? 'device-disabled' : null
}

export const isNativeVoiceAvailable = (): boolean => getNativeVoiceUnavailableReason() === null

/** Whether the phone's own engine also carries the pictures. */
export function isNativeVideoEnabled(): boolean {
  if (NATIVE_MEDIA_PLUGIN !== 'NativeMeeting' || !isNativeVoiceAvailable()) return false
  const preference = readStorageItem('localStorage', 'halvo.nativeVideo')
  if (preference === 'on' || preference === 'off') return preference === 'on'
  return isBuildFeatureEnabled('NATIVE_VIDEO')
}

/**
 * Calls the phone's media engine and waits for a limited time. `onSettled` also runs when the
 * engine answers after that, so that the caller can close what was opened too late.
 */
export async function callNativeVoice<Result = unknown>(
  method: string,
  args: object = {},
  timeoutMs = NATIVE_CALL_TIMEOUT_MS,
  onSettled?: (result: Result) => void,
): Promise<Result> {
  if (!NATIVE_MEDIA_PLUGIN) throw new Error('NativeVoice unavailable')
  const call = callNativePlugin<Result>(NATIVE_MEDIA_PLUGIN, method, args).then((result) => {
    onSettled?.(result)
    return result
  })
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(`NativeVoice.${method} timed out`)), timeoutMs)
  })
  try {
    return await Promise.race([call, limit])
  } finally {
    clearTimeout(timer)
  }
}

/** As `callNativeVoice`, for calls whose failure changes nothing: it is logged and answered with null. */
export async function tryNativeVoice<Result = unknown>(
  ...call: Parameters<typeof callNativeVoice<Result>>
): Promise<Result | null> {
  try {
    return await callNativeVoice<Result>(...call)
  } catch (error) {
    logger.warn(`[NativeVoice] ${call[0]} failed:`, error instanceof Error ? error.message : error)
    return null
  }
}

interface NativePermissions {
  camera?: string
}

/** Resolves once the phone allows the camera, after asking for it when needed. */
export async function ensureNativeCameraPermission(): Promise<void> {
  const isGranted = async () => {
    const permissions = await callNativeVoice<NativePermissions | null>('checkPermissions')
    return permissions?.camera === 'granted'
  }
  if (await isGranted()) return
  // The person takes as long as they like to answer the system's question.
  await callNativeVoice('requestPermissions', { permissions: ['camera'] }, NATIVE_SCREEN_CAPTURE_TIMEOUT_MS)
  if (await isGranted()) return
  throw Object.assign(new Error('Camera permission denied'), { code: 'CAMERA_PERMISSION_DENIED' })
}
