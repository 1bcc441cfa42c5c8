import { isNativeApp } from '@/lib/platform/device'
import {
  getNativePluginMethods,
  isNativePluginAvailable,
  registerNativePlugin,
} from '@/lib/platform/nativePlugins'

export interface NativeAppVersion {
  app_version: string
  app_build: string
}

/** The phone app itself: what it is, which address opened it, and when it comes and goes. */
export const NativeAppPlugin = registerNativePlugin<{
  methods: {
    getInfo: () => { name: string; id: string; version: string; build: string }
    getLaunchUrl: () => { url: string } | null
  }
  events: {
    appStateChange: { isActive: boolean }
    appUrlOpen: { url: string }
    pause: undefined
    resume: undefined
  }
}>('App')

/** Whether the phone app can tell the page that it comes to the front or leaves it. */
export function canListenToNativeAppEvents(): boolean {
  return (
    isNativeApp() && isNativePluginAvailable('App') && getNativePluginMethods('App').includes('addListener')
  )
}

async function readNativeAppVersion(): Promise<NativeAppVersion | null> {
  if (!isNativeApp()) return null
  try {
    const { version, build } = await NativeAppPlugin.getInfo()
    return { app_version: String(version), app_build: String(build) }
  } catch {
    return null
  }
}

let nativeAppVersion: Promise<NativeAppVersion | null> | undefined

/** Version and build of the phone app; null elsewhere. Asked once, then remembered. */
export function getNativeAppVersion(): Promise<NativeAppVersion | null> {
  return (nativeAppVersion ??= readNativeAppVersion())
}
