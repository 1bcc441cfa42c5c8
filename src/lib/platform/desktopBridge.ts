/** The types of `halvoDesktop`, the one object through which a page talks to the desktop shell. */

export type DesktopPlatform = 'darwin' | 'win32' | 'linux'

export type DesktopCommand =
  | 'zoom-in'
  | 'zoom-out'
  | 'zoom-reset'
  | 'toggle-fullscreen'
  | 'reload'
  | 'force-reload'
  | 'check-for-updates'
  | 'refresh-update-status'
  | 'install-update'
  | 'quit'

export type DesktopUpdateStatus =
  | { phase: 'unavailable'; reason: 'dev' | 'off' | 'unsigned' }
  | { phase: 'idle' | 'checking' }
  | { phase: 'downloading'; version: string; percent: number }
  | { phase: 'current'; checkedAt: number }
  | { phase: 'ready'; version: string; installFailed?: boolean }
  | { phase: 'error'; installFailed?: boolean }

export interface DesktopAppState {
  version: string
  platform: DesktopPlatform
  zoomFactor: number
  minZoomFactor: number
  maxZoomFactor: number
  fullScreen: boolean
  update: DesktopUpdateStatus
}

export interface DesktopAppBridge {
  getState: () => Promise<DesktopAppState | null>
  run: (command: DesktopCommand) => Promise<boolean>
  onState: (listener: (state: DesktopAppState) => void) => () => void
}

export interface ScreenShareSource {
  id: string
  name: string
  kind: 'screen' | 'window'
  /** A data address; empty when the system has no picture. */
  thumbnail: string
  icon: string
}

/** The desktop shell asks which screen or window to share, or says why none can be shared. */
export type ScreenSharePick =
  | { requestId: string; sources: ScreenShareSource[]; systemAudio: boolean; problem?: undefined }
  | { requestId: string; problem: 'screen-recording-permission' }

export interface ScreenShareChoice {
  sourceId: string
  shareAudio: boolean
}

export interface DesktopScreenShare {
  canShareSound: boolean
  usesSystemPicker: boolean
  onPick: (listener: (pick: ScreenSharePick) => void) => () => void
  choose: (requestId: string, choice?: ScreenShareChoice | null) => Promise<boolean>
  refresh: (requestId: string) => Promise<ScreenShareSource[] | null>
  openScreenRecordingSettings: () => Promise<boolean>
}

export type SecurityCheckState = 'interactive' | 'idle'

export interface DesktopSecurityCheck {
  solve: (
    request: { siteKey: string; action: string; theme: 'light' | 'dark' },
    onState?: (state: SecurityCheckState) => void,
  ) => { token: Promise<string>; cancel: () => void }
}

export interface DesktopBridge {
  isDesktopShell: true
  platform: DesktopPlatform
  writeClipboardText: (text: string) => Promise<boolean>
  setLiveSession: (active: boolean) => void
  focusLiveSession: (targetPath: string) => Promise<boolean>
  screenShare: DesktopScreenShare
  app: DesktopAppBridge
  /** Only on the app's own scheme; pages of a development server run the check themselves. */
  securityCheck?: DesktopSecurityCheck
  versions: { shellRuntime: string; browserEngine: string }
}

declare global {
  interface Window {
    /** A shell older than the page may lack members, so each one is checked where it is used. */
    halvoDesktop?: Partial<DesktopBridge>
  }
}

/** The bridge to the desktop shell; none in a browser and in the phone app. */
export function getDesktopBridge(): Partial<DesktopBridge> | null {
  return (typeof window === 'undefined' ? null : window.halvoDesktop) ?? null
}
