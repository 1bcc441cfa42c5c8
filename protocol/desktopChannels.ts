/** Names of the messages between the desktop shell's main process and its pages. */
export const DESKTOP_CHANNELS = {
  clipboardWriteText: 'halvo:clipboard-write-text',
  liveSession: 'halvo:live-session',
  focusLiveSession: 'halvo:focus-live-session',
  screenSharePick: 'halvo:screen-share-pick',
  screenShareChoice: 'halvo:screen-share-choice',
  screenShareRefresh: 'halvo:screen-share-refresh',
  openScreenRecordingSettings: 'halvo:open-screen-recording-settings',
  appState: 'halvo:desktop-app-state',
  appCommand: 'halvo:desktop-app-command',
} as const

/**
 * Between the strip at the top of each window and the main process. App pages also tell it a new
 * color.
 */
export const CHROME_ACTION_CHANNEL = 'halvo:window-chrome-action'
export const CHROME_STATE_CHANNEL = 'halvo:window-chrome-state'
export const TINT_REFRESH_CHANNEL = 'halvo:window-tint-refresh'

/** The human-verification window: asked by app pages, answered by the check page. */
export const SOLVE_CHANNEL = 'halvo:security-check-solve'
export const CANCEL_CHANNEL = 'halvo:security-check-cancel'
export const STATE_CHANNEL = 'halvo:security-check-state'
export const REPORT_CHANNEL = 'halvo:security-check-report'

/** The desktop commands that a page may run; closing windows and developer tools stay with keys and menus. */
const APP_COMMANDS = [
  'zoom-in',
  'zoom-out',
  'zoom-reset',
  'toggle-fullscreen',
  'reload',
  'force-reload',
  'check-for-updates',
  'refresh-update-status',
  'install-update',
  'quit',
] as const

export type AppCommand = (typeof APP_COMMANDS)[number]

export const isAppCommand = (value: unknown): value is AppCommand =>
  APP_COMMANDS.some((command) => command === value)

export interface ChromeZoomState {
  factor: number
  min: number
  max: number
}

/** What the strip shows. */
export interface ChromeState {
  maximized: boolean
  focused: boolean
  /** "#" and two hexadecimal digits for each of red, green and blue. */
  tint: string
  tone: 'dark' | 'light'
  zoom: ChromeZoomState
}

const FIRST_WINDOWS_BUILD_WITH_APP_FREE_SOUND = 22_000
const FIRST_MACOS_WITH_PICKER = 15

/**
 * Whether the system can share its sound without the shell's own. With the shell's, a meeting would
 * hear its own echo.
 * The page and the main process both use this.
 */
export function canShareSystemAudio(platform: string, systemVersion: string): boolean {
  const build = Number(systemVersion.split('.')[2])
  return platform === 'win32' && build >= FIRST_WINDOWS_BUILD_WITH_APP_FREE_SOUND
}

/** Whether the operating system shows its own dialog for sharing a screen. */
export function hasSystemSharePicker(platform: string, systemVersion: string): boolean {
  return platform === 'darwin' && Number(systemVersion.split('.')[0]) >= FIRST_MACOS_WITH_PICKER
}
