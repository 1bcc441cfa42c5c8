/*
 * Builds each Studio window from two views, the application's page and the strip above it, and
 * ties them together in one record. Two maps lead from the id of either page to that record, so a
 * message from the strip or from the page finds its own window. Window and page events change the
 * layout, the tint or the record, and the strip is then sent its state; its buttons come back
 * through the channels that registerChromeIpc listens to. A record enters both maps when its
 * window is created and leaves them when it has closed. Lookups also skip a window whose parts are
 * already destroyed.
 */
import type { BaseWindowConstructorOptions, WebPreferences } from 'electron'
import {
  CHROME_ACTION_CHANNEL,
  CHROME_STATE_CHANNEL,
  TINT_REFRESH_CHANNEL,
  type ChromeState,
  type ChromeZoomState,
} from '@protocol/desktopChannels'
import type { Channels } from '../channels/createChannels'
import type { LiveSessions } from '../commands/createLiveSessions'
import type { AppAddresses } from '../policies/addresses'
import type { Page, Runtime, ShellView, ShellWindow, ViewOptions } from '../runtime/Runtime'
import type { ShellFiles } from '../shellFiles'
import { createCloseFlow } from './createCloseFlow'
import { createTinting, stopTinting } from './createTinting'
import { cancelPendingHtmlExit, exitHtmlFullScreen } from './htmlFullScreen'
import { layOut } from './layOut'
import { DEFAULT_TINT, isOpen, type StudioWindow, type StudioWindowRecord } from './StudioWindow'

/** Centers the macOS window buttons in the strip. */
const TRAFFIC_LIGHTS = { x: 14, y: 11 }
/**
 * The zoom commands that the strip may hand to the app. Any other string from it that is no window
 * action is ignored.
 */
const CHROME_ZOOM_ACTIONS = ['zoom-in', 'zoom-out', 'zoom-reset']

export interface StudioWindowOptions extends BaseWindowConstructorOptions {
  webPreferences: WebPreferences
  /**
   * An existing page for the view to show; it is passed on only when given.
   */
  webContents?: ViewOptions['webContents']
}

interface WindowServices {
  runtime: Runtime
  files: ShellFiles
  addresses: AppAddresses
  liveSessions: LiveSessions
}

export type StudioWindows = ReturnType<typeof createStudioWindows>

/**
 * Windows without a title bar. A slim strip at the top, the chrome, moves them and has their
 * buttons. The application is below it.
 */
export function createStudioWindows({ runtime, files, addresses, liveSessions }: WindowServices) {
  const { platform, clock } = runtime
  const windowsByApp = new Map<number, StudioWindowRecord>()
  // The same records as above, under the id of the strip's page.
  const windowsByChrome = new Map<number, StudioWindowRecord>()
  const { attachCloseFlow, mayEndMeeting } = createCloseFlow(runtime, liveSessions)
  const scheduleTint = createTinting(clock, sendChromeState)
  // One zoom for all windows. A strip that loads later gets the current value with its first
  // state.
  let zoomState: ChromeZoomState = { factor: 1, min: 1, max: 1 }
  const nextTurn = (run: () => void) => void clock.after(0, run)

  function sendChromeState(record: StudioWindowRecord): void {
    const { win, chromeContents, tint, tone } = record
    // Timers and late events can call this when a part of the window is already gone, and sending
    // to a destroyed page would throw.
    if (!isOpen(record) || chromeContents.isDestroyed()) return
    // The whole state goes out each time, so a strip needs nothing from earlier messages.
    const state: ChromeState = {
      maximized: win.isMaximized(),
      focused: win.isFocused(),
      tint,
      tone,
      zoom: zoomState,
    }
    chromeContents.send(CHROME_STATE_CHANNEL, state)
  }

  function createStudioWindow(options: StudioWindowOptions): StudioWindow {
    const { webPreferences, webContents, ...windowOptions } = options
    // The frame options come last, so a caller's options can't bring back a title bar.
    const win = runtime.openWindow({ ...windowOptions, ...frameOptions(platform) })
    const appView = runtime.openView({ webPreferences, ...(webContents && { webContents }) })
    appView.setBackgroundColor(options.backgroundColor ?? DEFAULT_TINT)
    const record = createRecord(win, appView, createChromeView(runtime, files))
    windowsByApp.set(record.contentsId, record)
    windowsByChrome.set(record.chromeContentsId, record)
    runtime.addView(win, appView)
    runtime.addView(win, record.chromeView)
    layOut(record, platform)
    attachStrip(record)
    attachWindowEvents(record)
    attachFullScreen(record)
    attachCloseFlow(record)
    // Uses the stored ids, because the pages may already be destroyed at this point.
    win.on('closed', () => {
      stopTinting(record)
      windowsByApp.delete(record.contentsId)
      windowsByChrome.delete(record.chromeContentsId)
      // In Electron the pages of views are not destroyed along with their window, so they have to
      // be closed here. After a normal close the application's page is gone already and only the
      // strip's is left.
      for (const page of [record.chromeContents, record.contents]) if (!page.isDestroyed()) page.close()
    })
    return { win, contents: record.contents }
  }

  /** The strip never gets the keyboard. Whatever is clicked there, keys still go to the page. */
  function attachStrip(record: StudioWindowRecord): void {
    const { chromeContents } = record
    // The focus moves one turn later, after the strip's own focus event is over. The window may
    // have closed by then, so it is checked again.
    chromeContents.on('focus', () => nextTurn(() => isOpen(record) && record.contents.focus()))
    // A state sent before the strip has loaded finds no listener, so the first useful one goes out
    // here.
    chromeContents.on('did-finish-load', () => sendChromeState(record))
    chromeContents.loadFile(files.page('chrome')).catch(() => {})
  }

  function attachWindowEvents(record: StudioWindowRecord): void {
    const { win, contents } = record
    const redraw = () => {
      layOut(record, platform)
      sendChromeState(record)
    }
    win.on('resize', redraw)
    win.on('maximize', redraw)
    win.on('unmaximize', redraw)
    win.on('restore', redraw)
    // Losing the focus changes nothing in the layout, so only the strip is told.
    win.on('blur', () => sendChromeState(record))
    win.on('focus', () => {
      if (!isOpen(record)) return
      sendChromeState(record)
      contents.focus()
      scheduleTint(record)
    })
    contents.on('did-finish-load', () => scheduleTint(record))
    contents.on('did-navigate-in-page', () => scheduleTint(record))
    contents.on('page-title-updated', (_event, title) => {
      // A blank title leaves the previous one in place.
      if (isOpen(record) && title.trim()) win.setTitle(title.trim())
    })
  }

  /**
   * The window's full screen and the page's own one end together. If one of them starts again, this
   * is cancelled.
   */
  function attachFullScreen(record: StudioWindowRecord): void {
    const { win, contents } = record
    win.on('enter-full-screen', () => {
      cancelPendingHtmlExit(contents)
      layOut(record, platform)
    })
    win.on('leave-full-screen', () => {
      layOut(record, platform)
      scheduleTint(record)
      // One turn later both sides are looked at again: the page may have left its full screen
      // itself, or the window may have entered it anew.
      nextTurn(() => {
        if (isOpen(record) && record.htmlFullScreen && !win.isFullScreen()) exitHtmlFullScreen(contents)
      })
    })
    contents.on('enter-html-full-screen', () => {
      cancelPendingHtmlExit(contents)
      record.htmlFullScreen = true
      // When the window is in full screen already, its own events take care of the layout.
      if (isOpen(record) && !win.isFullScreen()) layOut(record, platform)
    })
    contents.on('leave-html-full-screen', () => {
      // Set even if the window is closing or in full screen, so that the record stays right when
      // the layout is skipped below.
      record.htmlFullScreen = false
      if (!isOpen(record) || win.isFullScreen()) return
      layOut(record, platform)
      scheduleTint(record)
    })
  }

  // Each open record is passed to scheduleTint, because a new theme can change the colors of every
  // page.
  runtime.theme.on('updated', () => windowsByApp.forEach(scheduleTint))

  // Makes a new object on each call, so compare win or contents and not the results themselves.
  const asStudioWindow = ({ win, contents }: StudioWindowRecord): StudioWindow => ({ win, contents })

  // Gives null for the strip's page, for a page outside the Studio windows and for a window that
  // is going away.
  function findStudioWindow(page: Page): StudioWindow | null {
    const record = windowsByApp.get(page.id)
    return record && isOpen(record) ? asStudioWindow(record) : null
  }

  const allStudioWindows = () => [...windowsByApp.values()].filter(isOpen).map(asStudioWindow)

  /** Asks in each window with a meeting, until somebody wants to stay. */
  const mayEndMeetings = () => [...windowsByApp.values()].filter(isOpen).every(mayEndMeeting)

  // The value is stored before it is sent, since sendChromeState reads it from there.
  function setChromeZoom(next: ChromeZoomState): void {
    zoomState = next
    windowsByApp.forEach(sendChromeState)
  }

  /** Finds the window of a page that shows the app. Such a window owns the channels of its page. */
  const findAppWindow = (page: Page, frameUrl: string): StudioWindow | null =>
    addresses.isAllowedRequestOrigin(frameUrl) ? findStudioWindow(page) : null

  function runChromeAction(
    record: StudioWindowRecord,
    action: unknown,
    runAppCommand: (studioWindow: StudioWindow, command: string) => boolean,
  ): void {
    const { win, contents } = record
    // Returns early, because a window that is closing should not get the focus moved into its
    // page.
    if (action === 'close') return win.close()
    if (action === 'minimize') win.minimize()
    else if (action === 'toggle-maximize') win[win.isMaximized() ? 'unmaximize' : 'maximize']()
    else if (typeof action === 'string' && CHROME_ZOOM_ACTIONS.includes(action)) {
      runAppCommand(asStudioWindow(record), action)
    } else return
    // The click was in the strip, so after each known action the keyboard goes back to the page.
    // An unknown action has returned before this.
    contents.focus()
  }

  function registerChromeIpc(
    channels: Channels,
    runAppCommand: (studioWindow: StudioWindow, command: string) => boolean,
  ): void {
    // The sender's id decides which window is meant, so a strip can act only on its own window.
    const findStrip = (page: Page) => {
      const record = windowsByChrome.get(page.id)
      return record && isOpen(record) ? record : null
    }
    channels.hear(CHROME_ACTION_CHANNEL, findStrip, ({ owner }, action) =>
      runChromeAction(owner, action, runAppCommand),
    )
    channels.hear(TINT_REFRESH_CHANNEL, findAppWindow, ({ page }) => {
      // findAppWindow gives only the window and its page. The tinting needs the full record, so it
      // is looked up again.
      const record = windowsByApp.get(page.id)
      if (record) scheduleTint(record)
    })
  }

  return {
    createStudioWindow,
    findStudioWindow,
    findAppWindow,
    allStudioWindows,
    mayEndMeetings,
    setChromeZoom,
    registerChromeIpc,
  }
}

/**
 * macOS keeps its own buttons and gets a position for them. Platforms other than macOS and Windows
 * get no frame at all.
 */
function frameOptions(platform: NodeJS.Platform): BaseWindowConstructorOptions {
  if (platform === 'darwin') return { titleBarStyle: 'hidden', trafficLightPosition: TRAFFIC_LIGHTS }
  // Windows keeps the native frame: resize edges, snapping, shadow and rounded corners.
  return platform === 'win32' ? { titleBarStyle: 'hidden' } : { frame: false }
}

/** The strip keeps its size at any zoom, stays on its own page and opens nothing. */
function createChromeView(runtime: Runtime, files: ShellFiles): ShellView {
  const view = runtime.openView({
    webPreferences: {
      preload: files.bridge('chrome'),
      sandbox: true,
      contextIsolation: true,
      nodeIntegration: false,
      webSecurity: true,
      zoomFactor: 1,
    },
  })
  const page = view.webContents
  view.setBackgroundColor(DEFAULT_TINT)
  // Together with the handler for 'will-navigate' this keeps the strip on the one file it has
  // loaded.
  page.setWindowOpenHandler(() => ({ action: 'deny' }))
  page.on('will-navigate', (event) => event.preventDefault())
  page.on('did-finish-load', () => {
    // Chromium remembers zoom by origin, so the factor is set again after each load. The limits of
    // 1 also rule out zooming by pinching.
    page.setZoomFactor(1)
    page.setVisualZoomLevelLimits(1, 1).catch(() => {})
  })
  return view
}

/**
 * The ids are copied here because they are the keys of both maps and are still needed when the
 * pages are destroyed. A new window starts with the default tint, outside full screen and with no
 * closing under way.
 */
function createRecord(win: ShellWindow, appView: ShellView, chromeView: ShellView): StudioWindowRecord {
  const contents = appView.webContents
  const chromeContents = chromeView.webContents
  return {
    win,
    appView,
    contents,
    chromeView,
    chromeContents,
    contentsId: contents.id,
    chromeContentsId: chromeContents.id,
    tint: DEFAULT_TINT,
    tone: 'dark',
    stopTintTimers: [],
    samplingTint: false,
    htmlFullScreen: false,
    pageClosed: false,
    isLeaving: false,
    pageHangs: false,
  }
}
