import { isPhoneShellHost } from '@/lib/platform/hostKind'
import { getNativePlatform, isNativeApp } from '@/lib/platform/device'

/** Whether the page runs in the phone app, which has no browser bar around it. */
export const isPhoneAppRuntime = (): boolean =>
  isPhoneShellHost() || isNativeApp() || getNativePlatform() !== 'web'
