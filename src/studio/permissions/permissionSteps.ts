import { text } from '@/lib/language/translate'
import type { NativePlatform } from '@/lib/platform/device'

export type BlockedDevice = 'camera' | 'microphone'

/** The steps to allow a blocked device depend on these. */
export interface Surroundings {
  userAgent: string
  nativePlatform: NativePlatform
  /** An iPad that reports itself as a Mac. */
  isDesktopIpad: boolean
}

const IOS_AGENT = /iPad|iPhone|iPod/
const IN_APP_AGENT =
  /FBAN|FBAV|FB_IAB|Instagram|LinkedInApp|\bLine\/|MicroMessenger|Snapchat|TikTok|musical_ly|Twitter/i
const IOS_BROWSERS = { CriOS: 'Chrome', EdgiOS: 'Edge', FxiOS: 'Firefox' }

const OPEN_IPHONE_SETTINGS = text('Open <b>Settings</b> on your iPhone')
const ALLOW_OR_ASK = text('Set it to <b>Allow</b> or <b>Ask</b>')
const RETURN_AND_RELOAD = text('Return here and tap <b>Reload</b>')
const ALWAYS_ALLOW = text('Select <b>Always allow</b> for this site')
const ALLOW = { camera: text('Allow <b>Camera</b>'), microphone: text('Allow <b>Microphone</b>') }

/** Whether the page runs in the built-in browser of a social or messaging app, which seldom passes devices on. */
const isInAppBrowser = (userAgent: string): boolean => IN_APP_AGENT.test(userAgent)

/** The name under which the iOS settings list this browser. */
export const iosBrowserName = (userAgent: string): string =>
  Object.entries(IOS_BROWSERS).find(([mark]) => userAgent.includes(mark))?.[1] ?? 'Safari'

const leaveInAppBrowser = (isIos: boolean) => [
  text('Tap the <b>menu</b> in the corner of this in-app browser'),
  isIos ? text('Choose <b>Open in Safari</b>') : text('Choose <b>Open in browser</b>'),
]

/** The phone app's rights stand in the phone's settings. */
const phoneAppSteps = (device: BlockedDevice, platform: NativePlatform): string[] =>
  platform === 'ios'
    ? [
        text("Tap <b>Open Settings</b> below to open this app's <b>Settings</b> page"),
        ALLOW[device],
        text('Return to the app and rejoin'),
      ]
    : [
        text('Open your device <b>Settings</b>'),
        text('Go to <b>Apps</b> > <b>Halvo Studio</b> > <b>Permissions</b>'),
        ALLOW[device],
        RETURN_AND_RELOAD,
      ]

function cameraSteps({ userAgent }: Surroundings): string[] {
  const isIos = IOS_AGENT.test(userAgent)
  if (isInAppBrowser(userAgent))
    return [...leaveInAppBrowser(isIos), text('Allow <b>Camera</b> there, then rejoin the room')]
  if (isIos)
    return [
      OPEN_IPHONE_SETTINGS,
      text('Go to <b>Safari</b> > <b>Camera</b>'),
      ALLOW_OR_ASK,
      RETURN_AND_RELOAD,
    ]
  return [
    text("Click the <b>camera icon</b> in your browser's address bar"),
    ALWAYS_ALLOW,
    text('Tap <b>Reload</b> below to rejoin with camera'),
  ]
}

function microphoneSteps({ userAgent, isDesktopIpad }: Surroundings): string[] {
  const isIos = isDesktopIpad || IOS_AGENT.test(userAgent)
  if (isInAppBrowser(userAgent))
    return [...leaveInAppBrowser(isIos), text('Allow <b>Microphone</b> there, then rejoin the room')]
  if (isIos)
    return [
      isDesktopIpad || userAgent.includes('iPad')
        ? text('Open <b>Settings</b> on your iPad')
        : OPEN_IPHONE_SETTINGS,
      iosBrowserName(userAgent) === 'Safari'
        ? text('Go to <b>Safari</b> > <b>Microphone</b>')
        : text('Scroll down to <b>{browser}</b> and allow <b>Microphone</b>'),
      ALLOW_OR_ASK,
      RETURN_AND_RELOAD,
    ]
  return [
    text("Click the <b>microphone or lock icon</b> in your browser's address bar"),
    ALWAYS_ALLOW,
    text('Tap <b>Reload</b> below to rejoin with microphone'),
  ]
}

/** How to allow a device again, as English sentences with `<b>` marks; `{browser}` is `iosBrowserName`. */
export function permissionSteps(device: BlockedDevice, surroundings: Surroundings): string[] {
  if (surroundings.nativePlatform !== 'web') return phoneAppSteps(device, surroundings.nativePlatform)
  return device === 'camera' ? cameraSteps(surroundings) : microphoneSteps(surroundings)
}
