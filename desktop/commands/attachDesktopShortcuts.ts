import type { StudioWindow } from '../windows/StudioWindow'
import type { RunDesktopCommand } from './createCommandRunner'
import { desktopShortcutCommand } from './desktopShortcutCommand'

/** The shell's keys come before the page's. */
export function attachDesktopShortcuts(
  studioWindow: StudioWindow,
  platform: NodeJS.Platform,
  runDesktopCommand: RunDesktopCommand,
): void {
  studioWindow.contents.on('before-input-event', (event, input) => {
    const command = input.type === 'keyDown' ? desktopShortcutCommand(input, platform) : null
    if (!command) return
    event.preventDefault()
    // Ignores repeats, so that holding the keys closes only one window.
    if (command === 'close-window' && input.isAutoRepeat) return
    runDesktopCommand(studioWindow, command)
  })
}
