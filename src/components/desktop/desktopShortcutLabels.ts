/**
 * Gives the shortcut texts shown beside the desktop settings. They are labels and bind no keys.
 * Platforms other than "darwin" and "win32" get the Ctrl and F11 texts, with Ctrl Q for quitting.
 */
export interface DesktopShortcutLabels {
  zoom: string[]
  fullScreen: string
  reload: string
  forceReload: string
  quit: string
}

/** The keys of the desktop commands, as each system writes them. */
export function desktopShortcutLabels(platform: string): DesktopShortcutLabels {
  const isMac = platform === 'darwin'
  const modifier = isMac ? '⌘' : 'Ctrl'
  const others = isMac
    ? { fullScreen: '⌃⌘F', forceReload: '⇧⌘R', quit: '⌘Q' }
    : { fullScreen: 'F11', forceReload: 'Ctrl Shift R', quit: platform === 'win32' ? 'Alt F4' : 'Ctrl Q' }
  return { zoom: [`${modifier} +`, `${modifier} −`, `${modifier} 0`], reload: `${modifier} R`, ...others }
}
