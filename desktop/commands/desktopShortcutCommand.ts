import type { Input } from 'electron'
import type { DesktopAppCommand } from './createCommandRunner'

export type KeyPress = Pick<Input, 'key' | 'code' | 'control' | 'meta' | 'alt' | 'shift'>

/** The desktop command that a key means; null when the key belongs to the page. */
export function desktopShortcutCommand(press: KeyPress, platform: NodeJS.Platform): DesktopAppCommand | null {
  const { control, meta, alt, shift } = press
  const key = press.key.toLowerCase()
  const isMac = platform === 'darwin'
  if (key === 'f12' || (control && shift && key === 'i')) return 'toggle-devtools'
  // With Option held, macOS sends another letter, so the key code is checked, too.
  if (isMac && alt && meta && (key === 'i' || press.code === 'KeyI')) return 'toggle-devtools'
  if (isMac && control && meta && key === 'f') return 'toggle-fullscreen'
  if (!isMac && key === 'f11' && !control && !alt && !shift) return 'toggle-fullscreen'
  const hasModifier = isMac ? meta && !control : control && !meta
  return hasModifier && !alt ? withModifier(key, press, platform) : null
}

function withModifier(
  key: string,
  { code, shift }: KeyPress,
  platform: NodeJS.Platform,
): DesktopAppCommand | null {
  if (key === '=' || key === '+' || code === 'NumpadAdd') return 'zoom-in'
  if (key === '-' || code === 'NumpadSubtract') return 'zoom-out'
  if (key === '0' || code === 'Numpad0') return 'zoom-reset'
  if (key === 'r') return shift ? 'force-reload' : 'reload'
  if (key === 'w' && !shift) return 'close-window'
  // Windows and macOS have quit keys of their own.
  return platform === 'linux' && key === 'q' && !shift ? 'quit' : null
}
