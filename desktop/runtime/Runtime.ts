import type {
  App,
  AutoUpdater,
  BaseWindow,
  BaseWindowConstructorOptions,
  Clipboard,
  DesktopCapturer,
  Dialog,
  IpcMain,
  MenuItemConstructorOptions,
  NativeTheme,
  Protocol,
  Screen,
  Session,
  SystemPreferences,
  WebContents,
  WebContentsViewConstructorOptions,
  WebFrameMain,
  WebPreferences,
} from 'electron'
import type { AppUpdater } from 'electron-updater'
import type { Clock } from './Clock'

/**
 * Everything that the main process needs from outside. The installed app passes the real runtime.
 * Tests pass a fake one with a clock that they can move. Machines without the runtime's program use
 * Chromium.
 */
export interface Runtime {
  platform: NodeJS.Platform
  /** Of the operating system, such as "10.0.22631" or "15.1". */
  systemVersion: string
  execPath: string
  clock: Clock
  app: Pick<
    App,
    | 'isPackaged'
    | 'getVersion'
    | 'getPath'
    | 'on'
    | 'quit'
    | 'whenReady'
    | 'setAppUserModelId'
    | 'commandLine'
  >
  protocol: Pick<Protocol, 'registerSchemesAsPrivileged' | 'handle'>
  /** Answers a file address, with the content type that belongs to the file. */
  fetchFile: (fileUrl: string) => Promise<Response>
  openWindow: (options: BaseWindowConstructorOptions) => ShellWindow
  openView: (options: ViewOptions) => ShellView
  /** Puts a view into a window, above those that it has. */
  addView: (win: ShellWindow, view: ShellView) => void
  /** All windows, those of other kinds included. */
  allWindows: () => ShellWindow[]
  focusedWindow: () => ShellWindow | null
  /** The session of all app pages, or the one of a partition. */
  session: (partition?: string) => ShellSession
  channels: Pick<IpcMain, 'handle' | 'on'>
  pageOfFrame: (frame: WebFrameMain) => Page | undefined
  screen: Pick<Screen, 'getPrimaryDisplay' | 'getDisplayMatching'>
  capturer: Pick<DesktopCapturer, 'getSources'>
  dialog: Pick<Dialog, 'showMessageBox' | 'showMessageBoxSync'>
  clipboard: Pick<Clipboard, 'writeText'>
  openExternal: (address: string) => Promise<void>
  setMenu: (menus: MenuItemConstructorOptions[] | null) => void
  theme: Pick<NativeTheme, 'on'>
  systemPreferences: Pick<SystemPreferences, 'getMediaAccessStatus'>
  /** The library that finds, loads and installs new versions; it is big, so it comes when it is needed. */
  loadUpdater: () => Promise<Updater>
  /** The updater of macOS itself, which unpacks and verifies what the library has loaded. */
  macUpdater: Pick<AutoUpdater, 'on'>
  /** Runs a program and gives what it wrote. */
  runProgram: (file: string, args: string[], timeoutMs: number) => Promise<{ stdout: string; stderr: string }>
}

export type Updater = Pick<
  AppUpdater,
  | 'autoDownload'
  | 'autoInstallOnAppQuit'
  | 'allowPrerelease'
  | 'logger'
  | 'checkForUpdates'
  | 'downloadUpdate'
  | 'quitAndInstall'
  | 'on'
  | 'removeListener'
>

export type ShellWindow = Pick<
  BaseWindow,
  | 'id'
  | 'on'
  | 'once'
  | 'close'
  | 'destroy'
  | 'isDestroyed'
  | 'show'
  | 'focus'
  | 'isFocused'
  | 'isVisible'
  | 'minimize'
  | 'isMinimized'
  | 'maximize'
  | 'unmaximize'
  | 'isMaximized'
  | 'restore'
  | 'setFullScreen'
  | 'isFullScreen'
  | 'getBounds'
  | 'setPosition'
  | 'getContentSize'
  | 'setTitle'
  | 'setParentWindow'
  | 'getMediaSourceId'
>

export interface ShellView {
  webContents: Page
  setBounds: (bounds: Electron.Rectangle) => void
  setVisible: (visible: boolean) => void
  setBackgroundColor: (color: string) => void
}

export type Page = Pick<
  WebContents,
  | 'id'
  | 'on'
  | 'once'
  | 'removeListener'
  | 'isDestroyed'
  | 'send'
  | 'getURL'
  | 'loadURL'
  | 'loadFile'
  | 'reload'
  | 'reloadIgnoringCache'
  | 'close'
  | 'focus'
  | 'capturePage'
  | 'executeJavaScript'
  | 'setZoomFactor'
  | 'setVisualZoomLevelLimits'
  | 'setWindowOpenHandler'
  | 'openDevTools'
  | 'toggleDevTools'
  | 'closeDevTools'
  | 'isDevToolsFocused'
>

export interface ViewOptions {
  webPreferences: WebPreferences
  /** The page that the engine has already created, if a page opens this window. */
  webContents?: WebContentsViewConstructorOptions['webContents']
}

export type ShellSession = Pick<
  Session,
  'setPermissionCheckHandler' | 'setPermissionRequestHandler' | 'setDisplayMediaRequestHandler' | 'on'
> & { webRequest: Pick<Session['webRequest'], 'onErrorOccurred'> }
