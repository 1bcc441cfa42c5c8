/*
 * Starts a desktop shell for each test and drives it from outside, by key presses, page messages
 * and clicks in the macOS menu. The outcome is then read from the windows, the pages, the
 * clipboard or the saved zoom. A command that is refused answers false, and several tests also
 * check that it left no trace.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { CHROME_ACTION_CHANNEL, CHROME_STATE_CHANNEL, DESKTOP_CHANNELS } from '@protocol/desktopChannels'
import { startTestShell, type TestShell } from '../testing/startTestShell'

const zoomFile = (shell: TestShell) => join(shell.folder, 'zoom.json')

// A value between two steps lands on a neighbour, 1.05 on 1 and 1.25 on 1.2, and one outside the
// range on its nearer end, 2 on 1.5. Valid JSON that is no number gives 1 silently; only text that
// cannot be parsed also warns.
test.each([
  ['1.12', 1.1, false],
  ['1.05', 1, false],
  ['1.25', 1.2, false],
  ['2', 1.5, false],
  ['0.5', 0.75, false],
  ['"1.2"', 1, false],
  ['', 1, true],
  ['{', 1, true],
])('a saved zoom of %j starts the app at %d', async (saved, factor, warns) => {
  const shell = await startTestShell({ prepare: (fresh) => writeFileSync(zoomFile(fresh), saved) })
  expect(shell.page().preferences.zoomFactor).toBe(factor)
  expect(shell.strip().webContents.lastReceived(CHROME_STATE_CHANNEL)).toMatchObject({
    zoom: { factor, min: 0.75, max: 1.5 },
  })
  // `vi.mocked` only changes the type, so `console.warn` must already be a mock when this line
  // runs.
  expect(vi.mocked(console.warn).mock.calls.length > 0).toBe(warns)
})

test('one zoom for all windows, kept for the next start', async () => {
  const shell = await startTestShell()
  const second = shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  await shell.run('zoom-in')
  expect([shell.page().zoomFactor, second?.zoomFactor]).toEqual([1.1, 1.1])
  expect(readFileSync(zoomFile(shell), 'utf8')).toBe('1.1')
  expect(second?.lastReceived(DESKTOP_CHANNELS.appState)).toMatchObject({ zoomFactor: 1.1 })
  // Loading another page must not bring the second window back to 1.
  await second?.loadURL('halvo-studio://app/Dashboard')
  expect(second?.zoomFactor).toBe(1.1)
  // Two routes, one step each: the page's own zoom event goes from 1.1 to 1, the strip's action
  // from 1 to 0.9.
  shell.page().emit('zoom-changed', {}, 'out')
  shell.tell(shell.strip().webContents, CHROME_ACTION_CHANNEL, 'zoom-out')
  expect((await shell.state()).zoomFactor).toBe(0.9)
})

test('zooming on at the last step changes and writes nothing', async () => {
  // The odd spelling is the point: a needless write would most likely turn `1.5000` into `1.5` and
  // so show up.
  const shell = await startTestShell({ prepare: (fresh) => writeFileSync(zoomFile(fresh), '1.5000') })
  await shell.run('zoom-in')
  expect(readFileSync(zoomFile(shell), 'utf8')).toBe('1.5000')
  const plain = await startTestShell()
  await plain.run('zoom-reset')
  expect(existsSync(zoomFile(plain))).toBe(false)
})

test('keys of the shell never reach the page, and no key closes a meeting', async () => {
  const shell = await startTestShell()
  const page = shell.page()
  // `press` gives true when the page receives the key and false when the shell keeps it.
  expect(page.press('a', { control: true })).toBe(true)
  expect(page.press('F11')).toBe(false)
  expect(shell.window().isFullScreen()).toBe(true)
  shell.setLive(true)
  expect(page.press('w', { control: true })).toBe(false)
  shell.setLive(false)
  // Holding the key down repeats it, and a repeat must not close a window. The count of one also
  // proves that the press during the meeting closed nothing.
  page.press('w', { control: true, isAutoRepeat: true })
  expect(shell.windows).toHaveLength(1)
  page.press('w', { control: true })
  expect(shell.windows).toHaveLength(0)
})

test('only the top frame of an app page is heard', async () => {
  const shell = await startTestShell()
  const page = shell.page()
  // Each frame breaks one condition: `inner` has a parent, `foreign` is on another site, and
  // `stranger` has the app's scheme but another host.
  const inner = { ...page.frame, parent: page.frame }
  const foreign = { ...page.frame, url: 'https://example.com/' }
  const stranger = { ...page.frame, url: 'halvo-studio://other/' }
  for (const frame of [inner, foreign, stranger, null]) {
    expect(await shell.askFrom(page, frame, DESKTOP_CHANNELS.appCommand, 'zoom-in')).toBe(false)
    expect(await shell.askFrom(page, frame, DESKTOP_CHANNELS.clipboardWriteText, 'stolen')).toBe(false)
    expect(await shell.askFrom(page, frame, DESKTOP_CHANNELS.appState)).toBeNull()
  }
  expect(await shell.ask(shell.strip().webContents, DESKTOP_CHANNELS.appCommand, 'quit')).toBe(false)
  expect(await shell.ask(page, DESKTOP_CHANNELS.clipboardWriteText, 'copied')).toBe(true)
  expect(shell.clipboard).toBe('copied')
  // Still 1, so the refused `zoom-in` calls had no effect either.
  expect((await shell.state()).zoomFactor).toBe(1)
})

test('a page can neither open developer tools nor close windows', async () => {
  const shell = await startTestShell()
  // The first two are real commands that keys can give. `constructor` exists on every plain
  // object, so a bare lookup by name would find it.
  for (const command of ['toggle-devtools', 'close-window', 'constructor', '']) {
    expect(await shell.run(command)).toBe(false)
  }
  expect(shell.windows).toHaveLength(1)
  expect(shell.page().hasDevTools).toBe(false)
})

test('returning to a meeting brings its window to the front', async () => {
  const shell = await startTestShell()
  const studio = shell.openFrom(shell.page(), 'halvo-studio://app/demo')
  const ask = () => shell.ask(shell.page(), DESKTOP_CHANNELS.focusLiveSession, '/demo')
  expect(await ask()).toBe(false)
  shell.setLive(true, studio ?? undefined)
  // Minimized and behind the other window, so a true answer has to come with both restoring and
  // focusing.
  shell.window(1).minimize()
  shell.window(0).focus()
  expect(await ask()).toBe(true)
  expect(shell.window(1).isFocused()).toBe(true)
  expect(shell.window(1).isMinimized()).toBe(false)
  // The meeting's own window is already in front.
  expect(await shell.ask(shell.page(1), DESKTOP_CHANNELS.focusLiveSession, '/demo')).toBe(false)
})

test('the menu of macOS runs the same commands on the window in front', async () => {
  const shell = await startTestShell({ platform: 'darwin', systemVersion: '15.1' })
  type Item = { label?: string; submenu?: Item[]; click?: () => void }
  const menus = shell.menus.at(-1) as Item[]
  // A label that is not found does nothing here; only the checks after the click reveal it.
  const click = (menu: string, label: string) =>
    menus
      .find((item) => item.label === menu)
      ?.submenu?.find((item) => item.label === label)
      ?.click?.()
  click('View', 'Zoom In')
  expect((await shell.state()).zoomFactor).toBe(1.1)
  shell.setLive(true)
  click('File', 'Close Window')
  expect(shell.windows).toHaveLength(1)
  shell.setLive(false)
  click('File', 'Close Window')
  expect(shell.windows).toHaveLength(0)
  // No window is left, and the command must cope with that instead of throwing.
  click('View', 'Reload')
})
