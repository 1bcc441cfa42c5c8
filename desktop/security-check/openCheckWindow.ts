/*
 * Prepares the window for one check: it refuses permissions for the session, opens a hidden
 * window, fills it with a single view, and stops the page from navigating or opening windows.
 * Nothing is loaded or shown here; the caller does both with the window and page it gets back.
 */
import type { OpenExternalUrl } from '../policies/openExternalUrl'
import type { Page, Runtime, ShellWindow } from '../runtime/Runtime'
import type { ShellFiles } from '../shellFiles'
import { BACKGROUNDS, type CheckTheme } from './checkPage'

/** Kept in memory only, and shared with nothing. */
const PARTITION = 'halvo-security-check'
const SIZE = { width: 340, height: 110 }

/**
 * The handlers are set once per runtime, not for each check, and the weak set keeps no runtime
 * alive.
 */
const lockedDown = new WeakSet<Runtime>()

function lockSessionDown(runtime: Runtime): void {
  if (lockedDown.has(runtime)) return
  lockedDown.add(runtime)
  const session = runtime.session(PARTITION)
  session.setPermissionCheckHandler(() => false)
  session.setPermissionRequestHandler((_page, _permission, answer) => answer(false))
}

/** A small hidden window whose page can do nothing but run the check. */
export function openCheckWindow(
  runtime: Runtime,
  files: ShellFiles,
  theme: CheckTheme,
  openExternalUrl: OpenExternalUrl,
): { win: ShellWindow; page: Page } {
  // Comes before the view exists, because Electron grants permission requests while no handler is
  // set.
  lockSessionDown(runtime)
  const win = runtime.openWindow({
    ...SIZE,
    useContentSize: true,
    show: false,
    resizable: false,
    minimizable: false,
    maximizable: false,
    fullscreenable: false,
    skipTaskbar: true,
    autoHideMenuBar: true,
    title: 'Halvo Studio',
    backgroundColor: BACKGROUNDS[theme],
  })
  const view = runtime.openView({
    webPreferences: {
      partition: PARTITION,
      preload: files.bridge('securityCheck'),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: true,
      webSecurity: true,
      spellcheck: false,
    },
  })
  view.setBackgroundColor(BACKGROUNDS[theme])
  // Set once and never adjusted, which is enough because SIZE is the content size and the window
  // cannot be resized.
  view.setBounds({ x: 0, y: 0, ...SIZE })
  runtime.addView(win, view)
  const page = view.webContents
  // This event does not fire for loadURL, so the caller can still load the check itself.
  page.on('will-navigate', (event) => event.preventDefault())
  page.setWindowOpenHandler(({ url }) => {
    // The service links to its privacy and help pages.
    if (url.startsWith('https:')) openExternalUrl(url)
    return { action: 'deny' }
  })
  return { win, page }
}
