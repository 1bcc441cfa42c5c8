import { getNativeRuntime } from '@/lib/platform/nativePlugins'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

export type NativePlatform = 'ios' | 'android' | 'web'

const TABLET_AGENT = /(tablet|ipad|playbook|silk)|(android(?!.*mobi))/i
const PHONE_AGENT =
  /Mobile|Android|iP(hone|od)|IEMobile|BlackBerry|Kindle|Silk-Accelerated|(hpw|web)OS|Opera M(obi|ini)/

/** Answers a question about the device; a question that cannot be asked here is answered with no. */
function ask(question: () => boolean): boolean {
  try {
    return question()
  } catch {
    return false
  }
}

/** Whether the page runs inside the phone app. */
export function isNativeApp(): boolean {
  return ask(() => getNativeRuntime()?.isNativePlatform() === true)
}

/** The phone app's platform; "web" in a browser and in the desktop shell. */
export function getNativePlatform(): NativePlatform {
  try {
    const platform = getNativeRuntime()?.getPlatform()
    return platform === 'ios' || platform === 'android' ? platform : 'web'
  } catch {
    return 'web'
  }
}

/** Whether the browser is one of a phone or tablet, also an iPad that reports itself as a Mac. */
export function isMobileOrTabletBrowser(): boolean {
  return ask(() => {
    const { userAgent, platform, maxTouchPoints } = navigator
    if (platform === 'MacIntel' && maxTouchPoints > 1) return true
    return TABLET_AGENT.test(userAgent) || PHONE_AGENT.test(userAgent)
  })
}

/** Whether the page runs on a phone or tablet, in the phone app or in a browser. */
export function isMobileRuntime(): boolean {
  return isNativeApp() || isMobileOrTabletBrowser()
}

/** Whether this device lowers its media load when it gets hot. */
export function isPhoneThermalGovernorEnabled(): boolean {
  return BUILD_ENV.DISABLE_MOBILE_THERMAL !== '1' && isMobileRuntime()
}

/** Whether this is an iPhone, iPad or iPod, also an iPad that reports itself as a Mac. */
export function isIosDevice(): boolean {
  return ask(() => {
    const { userAgent, maxTouchPoints } = navigator
    return /iphone|ipad|ipod/i.test(userAgent) || (/macintosh/i.test(userAgent) && maxTouchPoints > 1)
  })
}

/** Whether this is Firefox on a computer. */
export function isFirefoxDesktop(): boolean {
  return ask(() => {
    const { userAgent } = navigator
    return !isMobileOrTabletBrowser() && /firefox\//i.test(userAgent) && !/fxios/i.test(userAgent)
  })
}

/**
 * The picture size to ask a phone's camera for. It is upright, except on iOS, which describes its
 * cameras as if the phone lay on its side.
 */
export function getPhoneCameraConstraints(): MediaTrackConstraints {
  return isIosDevice()
    ? { width: { ideal: 640 }, height: { ideal: 480 } }
    : { width: { ideal: 480 }, height: { ideal: 640 }, aspectRatio: { ideal: 0.75 } }
}
