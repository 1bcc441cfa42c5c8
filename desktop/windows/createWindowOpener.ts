/*
 * Builds Studio windows, ties each one to the rest of the shell through listeners, and then loads
 * its address. The listeners go on before the load starts, so that an early failure or redirect
 * isn't missed. A page that opens another app page leads back into the same function through the
 * window-open handler, which passes on the opener and the contents that the runtime has made.
 * Addresses outside the app go to openExternalUrl instead. Failed loads and lost renderers end on
 * the error page, whose own data address the guards let through while it loads.
 */
import type { WebPreferences } from 'electron'
import { attachDesktopShortcuts } from '../commands/attachDesktopShortcuts'
import type { AppState } from '../commands/createAppState'
import type { RunDesktopCommand } from '../commands/createCommandRunner'
import type { DesktopZoom } from '../commands/createDesktopZoom'
import type { LiveSessions } from '../commands/createLiveSessions'
import type { AppAddresses } from '../policies/addresses'
import type { OpenExternalUrl } from '../policies/openExternalUrl'
import type { ShellModes } from '../readModes'
import type { Runtime, ShellWindow, ViewOptions } from '../runtime/Runtime'
import type { ScreenShares } from '../screen-share/createScreenShares'
import type { ShellFiles } from '../shellFiles'
import type { UpdateControls } from '../updates/UpdateControls'
import { attachDesktopDiagnostics } from './attachDesktopDiagnostics'
import type { StudioWindows } from './createStudioWindows'
import { createErrorPages } from './errorPage'
import { getInitialWindowBounds } from './getInitialWindowBounds'
import { limitPopups } from './limitPopups'
import { DEFAULT_TINT, type StudioWindow } from './StudioWindow'

/**
 * Windows are created hidden, and this limits the wait: a page that needs 9 seconds is shown after
 * 8, unfinished.
 */
const REVEAL_AFTER_MS = 8_000
/** This isn't a failure: a newer navigation has replaced this one, or the person chose to stay. */
const ABORTED = -3

interface WindowServices {
  runtime: Runtime
  modes: ShellModes
  files: ShellFiles
  addresses: AppAddresses
  windows: StudioWindows
  zoom: DesktopZoom
  liveSessions: LiveSessions
  screenShares: ScreenShares
  appState: AppState
  updates: UpdateControls
  openExternalUrl: OpenExternalUrl
  runDesktopCommand: RunDesktopCommand
}

/**
 * The window-open handler fills in both. A given webContents also tells createWindow that it must
 * not load an address itself.
 */
interface WindowOrigin {
  opener?: ShellWindow
  webContents?: ViewOptions['webContents']
}

export type CreateWindow = (initialUrl?: string, origin?: WindowOrigin) => StudioWindow

/** Opens windows with the application, and limits what their pages may do. */
export function createWindowOpener(services: WindowServices): CreateWindow {
  const { runtime, modes, files, addresses, windows, zoom, liveSessions, screenShares } = services
  const errorPages = createErrorPages(runtime.clock, addresses)

  // Built anew for each window, because the zoom factor is read at that moment.
  const getStudioWebPreferences = (): WebPreferences => ({
    preload: files.bridge('app'),
    contextIsolation: true,
    nodeIntegration: false,
    sandbox: true,
    webSecurity: true,
    zoomFactor: zoom.getZoomFactor(),
  })

  function createWindow(initialUrl?: string, { opener, webContents }: WindowOrigin = {}): StudioWindow {
    const studioWindow = windows.createStudioWindow({
      ...getInitialWindowBounds(runtime.screen, opener),
      backgroundColor: DEFAULT_TINT,
      icon: files.icon,
      title: 'Halvo Studio',
      show: false,
      webPreferences: getStudioWebPreferences(),
      webContents,
    })
    // An address outside the app is replaced by the start address, not refused. The result is also
    // what the error page's retry button leads to.
    const loadUrl =
      initialUrl !== undefined && addresses.isAllowedInternalUrl(initialUrl) ? initialUrl : addresses.startUrl
    revealWhenLoaded(studioWindow)
    if (modes.shouldLogDiagnostics) attachDesktopDiagnostics(studioWindow.contents)
    attachDesktopShortcuts(studioWindow, runtime.platform, services.runDesktopCommand)
    followShellState(studioWindow)
    endSessionsWithPage(studioWindow)
    guardNavigation(studioWindow)
    showFailures(studioWindow, loadUrl)
    // Contents handed over by the runtime bring their own navigation, which a load here would
    // start over.
    if (!webContents) load(studioWindow, loadUrl)
    return studioWindow
  }

  // Two triggers lead to reveal: the first finished load, or the timer if that load is late.
  // Closing the window stops the timer, and the isDestroyed check covers a load event that still
  // arrives afterwards.
  function revealWhenLoaded({ win, contents }: StudioWindow): void {
    const reveal = () => {
      stopWaiting()
      if (!win.isDestroyed()) win.show()
    }
    const stopWaiting = runtime.clock.after(REVEAL_AFTER_MS, reveal)
    contents.once('did-finish-load', reveal)
    win.on('closed', stopWaiting)
    if (modes.shouldOpenDevTools) {
      contents.once('did-finish-load', () => contents.openDevTools({ mode: 'detach' }))
    }
  }

  function followShellState({ win, contents }: StudioWindow): void {
    contents.on('zoom-changed', (_event, direction) => zoom.changeDesktopZoom(direction === 'in' ? 1 : -1))
    // Chromium remembers zoom by site, so a new page could come up with another factor than the
    // one the shell holds.
    contents.on('did-navigate', () => contents.setZoomFactor(zoom.getZoomFactor()))
    win.on('enter-full-screen', () => services.appState.sendDesktopAppState(contents))
    win.on('leave-full-screen', () => services.appState.sendDesktopAppState(contents))
    win.on('focus', () => void services.updates.checkForDesktopUpdates({ reason: 'focus' }))
  }

  /** A closed page can't be in a meeting or share a screen any more. */
  function endSessionsWithPage({ win, contents }: StudioWindow): void {
    // Read while the page lives, because the handlers below also run once the window or its
    // contents are gone, and still need the id.
    const { id } = contents
    const endLiveSession = () => liveSessions.setLiveSession(id, false)
    const endPick = () => screenShares.cancelPendingScreenShare(id)
    contents.on('did-navigate', endLiveSession)
    contents.on('render-process-gone', endLiveSession)
    contents.on('destroyed', endLiveSession)
    // A pending pick ends as soon as the page starts to leave, while the live session lasts until
    // did-navigate, since a navigation that has started can still be called off. Frames and jumps
    // within the document leave the pick alone.
    contents.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
      if (isMainFrame && !isSameDocument) endPick()
    })
    contents.on('render-process-gone', endPick)
    win.on('closed', endPick)
  }

  function guardNavigation({ win, contents }: StudioWindow): void {
    // One limiter per page, as it keeps count between calls. Asking it uses up a press or one of
    // the few free openings, also for addresses that go to the system.
    const mayOpen = limitPopups(contents, runtime.clock)
    contents.setWindowOpenHandler(({ url }) => {
      if (!mayOpen()) return { action: 'deny' }
      if (!addresses.isAllowedInternalUrl(url)) {
        services.openExternalUrl(url)
        return { action: 'deny' }
      }
      // Without outlivesOpener, the new window would close together with the page that opened it.
      return {
        action: 'allow',
        outlivesOpener: true,
        overrideBrowserWindowOptions: { webPreferences: getStudioWebPreferences() },
        // The runtime wants the contents of the new window back, and they have to be the ones it
        // put in the options. Going through createWindow gives the new page the same guards as its
        // opener.
        createWindow: (options) => {
          const made = (options as ViewOptions).webContents
          return createWindow(url, { opener: win, webContents: made }).contents as Electron.WebContents
        },
      }
    })
    const keepInside = (event: { url: string; preventDefault: () => void }) => {
      const { url } = event
      if (addresses.isAllowedInternalUrl(url) || errorPages.isAllowedErrorPageNavigation(contents, url))
        return
      event.preventDefault()
      services.openExternalUrl(url)
    }
    contents.on('will-navigate', keepInside)
    // An address of the app can still send the page on to another site.
    contents.on('will-redirect', (event) => {
      // Embedded frames may be redirected anywhere. The handler above needs no such check, because
      // will-navigate is emitted for the main frame.
      if (event.isMainFrame) keepInside(event)
    })
  }

  function showFailures(studioWindow: StudioWindow, loadUrl: string): void {
    const { contents } = studioWindow
    contents.on('did-fail-load', (_event, code, description, url, isMainFrame) => {
      // A failed frame leaves the rest of the page usable. The last condition prevents a loop, in
      // which an error page that fails to load would call for itself again.
      if (!isMainFrame || code === ABORTED || errorPages.isAllowedErrorPageNavigation(contents, url)) return
      const detail = `${description || 'The desktop app could not finish loading.'} (${code})`
      void errorPages.loadDesktopErrorPage(studioWindow, 'Halvo Studio could not load', detail, loadUrl)
    })
    contents.on('render-process-gone', (_event, { reason }) => {
      const detail = `The app renderer exited with reason: ${reason || 'unknown'}.`
      void errorPages.loadDesktopErrorPage(studioWindow, 'Halvo Studio stopped unexpectedly', detail, loadUrl)
    })
  }

  function load(studioWindow: StudioWindow, loadUrl: string): void {
    // An abort can show up as a number or as a name, so both are compared. When did-fail-load has
    // already started the error page, the contents are marked as loading it, and this handler
    // stays out of the way.
    studioWindow.contents.loadURL(loadUrl).catch((error: NodeJS.ErrnoException) => {
      const isAborted = error.errno === ABORTED || error.code === 'ERR_ABORTED'
      // The failure itself was reported before its promise, with a better description.
      if (isAborted || errorPages.isLoadingErrorPage(studioWindow.contents)) return
      const detail = error.message || 'The desktop app could not start.'
      void errorPages.loadDesktopErrorPage(studioWindow, 'Halvo Studio could not load', detail, loadUrl)
    })
  }

  return createWindow
}
