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

const ALLOW_OR_ASK = text('Set it to <b>Allow</b> or <b>Ask</b>')
const RETURN_AND_RELOAD = text('Return here and tap <b>Reload</b>')
const ALWAYS_ALLOW = text('Select <b>Always allow</b> for this site')
const ALLOW = { camera: text('Allow <b>Camera</b>'), microphone: text('Allow <b>Microphone</b>') }
const IN_SAFARI = {
  camera: text('Go to <b>Safari</b> > <b>Camera</b>'),
  microphone: text('Go to <b>Safari</b> > <b>Microphone</b>'),
}
const IN_OTHER_BROWSER = {
  camera: text('Scroll down to <b>{browser}</b> and allow <b>Camera</b>'),
  microphone: text('Scroll down to <b>{browser}</b> and allow <b>Microphone</b>'),
}
const AFTER_IN_APP = {
  camera: text('Allow <b>Camera</b> there, then rejoin the room'),
  microphone: text('Allow <b>Microphone</b> there, then rejoin the room'),
}
const ON_COMPUTER = {
  camera: [
    text("Click the <b>camera icon</b> in your browser's address bar"),
    ALWAYS_ALLOW,
    text('Tap <b>Reload</b> below to rejoin with camera'),
  ],
  microphone: [
    text("Click the <b>microphone or lock icon</b> in your browser's address bar"),
    ALWAYS_ALLOW,
    text('Tap <b>Reload</b> below to rejoin with microphone'),
  ],
}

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

function browserSteps(device: BlockedDevice, { userAgent, isDesktopIpad }: Surroundings): string[] {
  const isIos = isDesktopIpad || IOS_AGENT.test(userAgent)
  if (isInAppBrowser(userAgent)) return [...leaveInAppBrowser(isIos), AFTER_IN_APP[device]]
  if (!isIos) return ON_COMPUTER[device]
  return [
    isDesktopIpad || userAgent.includes('iPad')
      ? text('Open <b>Settings</b> on your iPad')
      : text('Open <b>Settings</b> on your iPhone'),
    (iosBrowserName(userAgent) === 'Safari' ? IN_SAFARI : IN_OTHER_BROWSER)[device],
    ALLOW_OR_ASK,
    RETURN_AND_RELOAD,
  ]
}

/** How to allow a device again, as English sentences with `<b>` marks; `{browser}` is `iosBrowserName`. */
export function permissionSteps(device: BlockedDevice, surroundings: Surroundings): string[] {
  const { nativePlatform } = surroundings
  return nativePlatform === 'web' ? browserSteps(device, surroundings) : phoneAppSteps(device, nativePlatform)
}
