/*
 * Checks which command a key press means on each platform. Every row is written as text, turned
 * into a key press by `pressOf` and compared with the command, where null leaves the key to the
 * page.
 */
import { expect, test } from 'vitest'
import { desktopShortcutCommand, type KeyPress } from './desktopShortcutCommand'

/** "ctrl+shift+r" on a keyboard; a key code stands in brackets. */
function pressOf(keys: string): KeyPress {
  const parts = keys.split('+')
  // "ctrl++" splits into "ctrl" and two empty parts, so an empty last part stands for the plus key
  // itself.
  const last = parts.at(-1) || '+'
  const code = /^\[(.*)\]$/.exec(last)?.[1]
  const has = (name: string) => parts.slice(0, -1).includes(name)
  // A press given by its code gets a key that matches no rule, so such a row passes through the
  // code alone.
  return {
    key: code ? 'Unidentified' : last,
    code: code ?? '',
    control: has('ctrl'),
    meta: has('cmd'),
    alt: has('alt'),
    shift: has('shift'),
  }
}

test.each([
  ['win32', 'ctrl+=', 'zoom-in'],
  ['win32', 'ctrl++', 'zoom-in'],
  ['win32', 'ctrl+[NumpadAdd]', 'zoom-in'],
  ['linux', 'ctrl+[NumpadSubtract]', 'zoom-out'],
  ['darwin', 'cmd+-', 'zoom-out'],
  ['darwin', 'cmd+[Numpad0]', 'zoom-reset'],
  ['darwin', 'ctrl+=', null],
  ['win32', 'cmd+=', null],
  ['win32', 'ctrl+cmd+=', null],
  ['win32', 'ctrl+r', 'reload'],
  ['win32', 'ctrl+shift+R', 'force-reload'],
  ['win32', 'ctrl+alt+r', null],
  ['win32', 'r', null],
  ['darwin', 'cmd+w', 'close-window'],
  ['win32', 'ctrl+shift+w', null],
  ['linux', 'ctrl+q', 'quit'],
  ['win32', 'ctrl+q', null],
  ['darwin', 'cmd+q', null],
  ['win32', 'F11', 'toggle-fullscreen'],
  ['win32', 'shift+F11', null],
  ['darwin', 'F11', null],
  ['darwin', 'ctrl+cmd+f', 'toggle-fullscreen'],
  ['darwin', 'F12', 'toggle-devtools'],
  ['darwin', 'ctrl+shift+I', 'toggle-devtools'],
  ['darwin', 'alt+cmd+[KeyI]', 'toggle-devtools'],
  ['win32', 'alt+cmd+i', null],
] as const)('%s: %s means %s', (platform, keys, command) => {
  expect(desktopShortcutCommand(pressOf(keys), platform)).toBe(command)
})
