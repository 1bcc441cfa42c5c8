/*
 * Connects the channels of the page bridge to the services of the main process. `findAppWindow`
 * decides for each channel whether the sender may use it, and the handler then gets the page, its
 * frame or its window. Values from a page have no known type here, so each handler converts or
 * checks them, or leaves that to the service it calls.
 */
import { DESKTOP_CHANNELS, isAppCommand } from '@protocol/desktopChannels'
import type { AppState } from '../commands/createAppState'
import type { RunDesktopCommand } from '../commands/createCommandRunner'
import type { LiveSessions } from '../commands/createLiveSessions'
import { findLiveWindow } from '../commands/findLiveWindow'
import type { AppAddresses } from '../policies/addresses'
import type { Runtime } from '../runtime/Runtime'
import type { ScreenShares } from '../screen-share/createScreenShares'
import { openScreenRecordingSettings } from '../screen-share/screenRecordingAccess'
import { toText } from '../toText'
import type { StudioWindows } from '../windows/createStudioWindows'
import type { StudioWindow } from '../windows/StudioWindow'
import type { Channels } from './createChannels'

interface IpcServices {
  runtime: Runtime
  addresses: AppAddresses
  windows: StudioWindows
  liveSessions: LiveSessions
  screenShares: ScreenShares
  appState: AppState
  runDesktopCommand: RunDesktopCommand
}

/**
 * A page that may not use a channel gets a plain negative answer instead of an error.
 */
const no = () => false
const none = () => null

/** The main process's end of all that the page bridge offers. */
export function registerIpcHandlers(channels: Channels, services: IpcServices): void {
  const { runtime, addresses, windows, liveSessions, screenShares, appState, runDesktopCommand } = services
  const { findAppWindow } = windows

  channels.answer(DESKTOP_CHANNELS.clipboardWriteText, findAppWindow, no, async (_, text) => {
    await runtime.clipboard.writeText(toText(text))
    return true
  })
  // Sessions are stored by page id, the same id that `isLive` is asked with below and when a
  // window is to be closed.
  channels.hear(DESKTOP_CHANNELS.liveSession, findAppWindow, ({ page }, active) =>
    liveSessions.setLiveSession(page.id, active === true),
  )
  channels.answer(DESKTOP_CHANNELS.focusLiveSession, findAppWindow, no, ({ page }, targetPath) => {
    // Leaves out the asking page, so that it can't be sent to itself, and all windows without a
    // live session.
    const others = windows
      .allStudioWindows()
      .filter(({ contents }) => contents.id !== page.id && liveSessions.isLive(contents.id))
    const match = findLiveWindow(others, targetPath, addresses.getAppOrigin())
    if (match) bringToFront(match)
    return match !== null
  })

  channels.answer(DESKTOP_CHANNELS.screenShareChoice, findAppWindow, no, ({ frame }, requestId, choice) =>
    screenShares.chooseSource(frame, requestId, choice),
  )
  channels.answer(DESKTOP_CHANNELS.screenShareRefresh, findAppWindow, none, ({ frame }, requestId) =>
    screenShares.refreshSources(frame, requestId),
  )
  channels.answer(DESKTOP_CHANNELS.openScreenRecordingSettings, findAppWindow, no, () =>
    openScreenRecordingSettings(runtime),
  )

  // The same channel name also carries the states that are pushed to pages without a request.
  channels.answer(DESKTOP_CHANNELS.appState, findAppWindow, none, ({ page }) =>
    appState.desktopAppState(page),
  )
  // The runner also knows commands that are not meant for pages, such as 'toggle-devtools', so the
  // name is checked before it gets there.
  channels.answer(DESKTOP_CHANNELS.appCommand, findAppWindow, no, ({ owner }, command) =>
    isAppCommand(command) ? runDesktopCommand(owner, command) : false,
  )
}

function bringToFront({ win, contents }: StudioWindow): void {
  // A minimized window is restored first. Focusing the window comes before focusing its contents,
  // so that keys then go to the page.
  if (win.isMinimized()) win.restore()
  win.show()
  win.focus()
  if (!contents.isDestroyed()) contents.focus()
}
