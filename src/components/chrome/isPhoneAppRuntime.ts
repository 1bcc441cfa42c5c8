import { getNativePlatform, isNativeApp } from '@/lib/platform/device'
import { isPhoneShellHost } from '@/lib/platform/hostKind'

/** Whether the page runs in the phone app, which has no browser bar around it. */
export const isPhoneAppRuntime = (): boolean =>
  isPhoneShellHost() || isNativeApp() || getNativePlatform() !== 'web'
