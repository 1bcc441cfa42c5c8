/*
 * Describes the macOS menu, whose own items lead to the same command runner as the keys and the
 * page. Each click looks up its window anew, so the menu needn't be rebuilt when windows open or
 * close.
 */
import type { MenuItemConstructorOptions } from 'electron'
import type { Runtime } from '../runtime/Runtime'
import type { StudioWindows } from '../windows/createStudioWindows'
import type { StudioWindow } from '../windows/StudioWindow'
import type { DesktopAppCommand, RunDesktopCommand } from './createCommandRunner'

/** The application menu of macOS; the other systems have none, and need none. */
export function buildMacMenu(
  runtime: Runtime,
  { allStudioWindows }: StudioWindows,
  runDesktopCommand: RunDesktopCommand,
): MenuItemConstructorOptions[] {
  // Undefined if no window has the focus, or one that isn't a studio window.
  const findFocused = (): StudioWindow | undefined => {
    const focused = runtime.focusedWindow()
    return allStudioWindows().find(({ win }) => win.id === focused?.id)
  }
  // Falls back to the first studio window, so that items such as zoom still work without focus.
  // With no studio window, a click does nothing.
  const focusedStudioWindow = () => findFocused() ?? allStudioWindows()[0]

  const item = (
    label: string,
    accelerator: string,
    command: DesktopAppCommand,
  ): MenuItemConstructorOptions => ({
    label,
    accelerator,
    click: () => {
      const studioWindow = focusedStudioWindow()
      if (studioWindow) runDesktopCommand(studioWindow, command)
    },
  })

  // Doesn't use that fallback, because it could close a window that the user isn't in. A studio
  // window goes through the runner, which spares live meetings; another window is closed directly.
  // If no window has the focus, focused developer tools are closed.
  function closeWindow(): void {
    const studioWindow = findFocused()
    if (studioWindow) return void runDesktopCommand(studioWindow, 'close-window')
    const other = runtime.focusedWindow()
    if (other) return other.close()
    allStudioWindows()
      .find(({ contents }) => contents.isDevToolsFocused())
      ?.contents.closeDevTools()
  }

  return [
    { role: 'appMenu' },
    { label: 'File', submenu: [{ label: 'Close Window', accelerator: 'Command+W', click: closeWindow }] },
    { role: 'editMenu' },
    {
      label: 'View',
      submenu: [
        item('Reload', 'Command+R', 'reload'),
        item('Force Reload', 'Shift+Command+R', 'force-reload'),
        { type: 'separator' },
        item('Zoom In', 'Command+Plus', 'zoom-in'),
        item('Zoom Out', 'Command+-', 'zoom-out'),
        item('Actual Size', 'Command+0', 'zoom-reset'),
        { type: 'separator' },
        item('Toggle Full Screen', 'Control+Command+F', 'toggle-fullscreen'),
        item('Toggle Developer Tools', 'Alt+Command+I', 'toggle-devtools'),
      ],
    },
    { role: 'windowMenu' },
  ]
}
