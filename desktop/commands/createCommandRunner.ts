/*
 * Maps command names to their effects, so that every source of a command behaves the same. Some
 * commands act on the given window, while zoom, updates and quitting concern the whole app.
 */
import type { AppCommand } from '@protocol/desktopChannels'
import type { Runtime } from '../runtime/Runtime'
import type { UpdateControls } from '../updates/UpdateControls'
import type { StudioWindow } from '../windows/StudioWindow'
import type { DesktopZoom } from './createDesktopZoom'
import type { LiveSessions } from './createLiveSessions'

/**
 * The two added names are for the shell itself and are not among the commands of a page.
 */
export type DesktopAppCommand = AppCommand | 'toggle-devtools' | 'close-window'

export type RunDesktopCommand = (studioWindow: StudioWindow, command: string) => boolean

interface CommandServices {
  runtime: Runtime
  zoom: DesktopZoom
  liveSessions: LiveSessions
  updates: UpdateControls
}

/** Where page, keys, menu and strip all lead. False for a name that is no command. */
export function createCommandRunner({
  runtime,
  zoom,
  liveSessions,
  updates,
}: CommandServices): RunDesktopCommand {
  // The record type makes the compiler ask for an entry when a command is added.
  const commands: Record<DesktopAppCommand, (studioWindow: StudioWindow) => void> = {
    'zoom-in': () => zoom.changeDesktopZoom(1),
    'zoom-out': () => zoom.changeDesktopZoom(-1),
    'zoom-reset': () => zoom.changeDesktopZoom(0),
    'toggle-fullscreen': ({ win }) => win.setFullScreen(!win.isFullScreen()),
    reload: ({ contents }) => contents.reload(),
    'force-reload': ({ contents }) => contents.reloadIgnoringCache(),
    'toggle-devtools': ({ contents }) => contents.toggleDevTools(),
    // A window with a running meeting isn't closed by a key, because that may be a mistake.
    'close-window': ({ win, contents }) => {
      if (!win.isDestroyed() && !liveSessions.isLive(contents.id)) win.close()
    },
    'check-for-updates': () => void updates.checkForDesktopUpdates({ reason: 'manual' }),
    'refresh-update-status': () => void updates.checkForDesktopUpdates({ reason: 'settings' }),
    'install-update': () => void updates.installDownloadedUpdate(),
    quit: () => runtime.app.quit(),
  }
  return (studioWindow, command) => {
    // Looks at own keys only, since a name such as 'toString' would otherwise be found on the
    // prototype. True means that the name is known, not that something happened: 'close-window'
    // gives true even when a live meeting keeps the window open.
    if (!Object.hasOwn(commands, command)) return false
    commands[command as DesktopAppCommand](studioWindow)
    return true
  }
}
