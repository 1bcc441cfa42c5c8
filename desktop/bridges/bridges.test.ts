// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { CHROME_STATE_CHANNEL, DESKTOP_CHANNELS, STATE_CHANNEL } from '@protocol/desktopChannels'
import type { DesktopBridge } from '@/lib/platform/desktopBridge'
import { StandInChannels } from '../stand-in/StandInChannels'
import type { BridgeHost } from './BridgeHost'
import { createSecurityChecks } from './createSecurityChecks'
import { installChromeStrip } from './installChromeStrip'
import { installDesktopBridge } from './installDesktopBridge'
import { watchRootTheme } from './watchRootTheme'

/** A fake runtime for a page. It stores what the page sends, and tests decide what arrives. */
function openPage(platform = 'win32', version = '10.0.22631') {
  const arriving = new StandInChannels()
  // Both `send` and `invoke` write here, so a test can compare the order of all messages in one
  // list.
  const sent: unknown[][] = []
  const exposed: Record<string, unknown> = {}
  // `invoke` reads this at the moment of the call, so a test must call `setAnswer` before it
  // starts the request.
  let answer: unknown = true
  const host = {
    contextBridge: { exposeInMainWorld: (name: string, value: unknown) => void (exposed[name] = value) },
    ipcRenderer: Object.assign(arriving, {
      send: (...message: unknown[]) => void sent.push(message),
      invoke: async (...message: unknown[]) => {
        sent.push(message)
        return answer
      },
    }),
    system: { platform, version, shellRuntime: '45', browserEngine: '156' },
  } as unknown as BridgeHost
  return {
    host,
    sent,
    // The empty object takes the place of the event, which the bridge's listeners expect as their
    // first argument.
    arrive: (channel: string, ...values: unknown[]) => void arriving.emit(channel, {}, ...values),
    setAnswer: (value: unknown) => void (answer = value),
    // A getter, because nothing is exposed until `installDesktopBridge` has run on this host.
    get bridge() {
      return exposed.halvoDesktop as DesktopBridge
    },
  }
}

// All tests here share one document, so a class or a strip that is left behind would change the
// start of the next test.
afterEach(() => {
  document.documentElement.removeAttribute('class')
  document.body.replaceChildren()
})

test('picks reach the newest listener; a page without one is never waited for', async () => {
  const page = openPage()
  installDesktopBridge(page.host)
  const { screenShare } = page.bridge
  const [first, second] = [vi.fn(), vi.fn()]
  const stopFirst = screenShare.onPick(first)
  const stopSecond = screenShare.onPick(second)
  // The first listener was already replaced, so stopping it must leave the second one in place.
  // That is why the next pick reaches `second` and nothing is sent.
  stopFirst()
  page.arrive(DESKTOP_CHANNELS.screenSharePick, { requestId: 'a' })
  expect([first.mock.calls.length, second.mock.calls.length, page.sent.length]).toEqual([0, 1, 0])
  stopSecond()
  // Now no listener is left, so the bridge itself answers 'b' with null. The fake `invoke` records
  // before it returns, so the message can be checked without waiting.
  page.arrive(DESKTOP_CHANNELS.screenSharePick, { requestId: 'b' })
  expect(page.sent).toEqual([[DESKTOP_CHANNELS.screenShareChoice, 'b', null]])
})

test('a page sends plain values of the expected kinds, and only commands that it may run', async () => {
  const page = openPage()
  installDesktopBridge(page.host)
  const bridge = page.bridge
  // The runner in the main process knows this command, but a page may not ask for it. The bridge
  // answers false and sends no message.
  expect(await bridge.app.run('toggle-devtools' as 'quit')).toBe(false)
  expect(page.sent).toEqual([])
  await bridge.app.run('quit')
  // Only the value true counts as true, so 'yes' goes out as false, and so does the 1 in
  // `shareAudio` below. Undefined text becomes an empty string and the number 7 becomes '7'.
  bridge.setLiveSession('yes' as unknown as boolean)
  await bridge.writeClipboardText(undefined as unknown as string)
  await bridge.screenShare.choose('r', {
    sourceId: 7 as unknown as string,
    shareAudio: 1 as unknown as boolean,
  })
  expect(page.sent).toEqual([
    [DESKTOP_CHANNELS.appCommand, 'quit'],
    [DESKTOP_CHANNELS.liveSession, false],
    [DESKTOP_CHANNELS.clipboardWriteText, ''],
    [DESKTOP_CHANNELS.screenShareChoice, 'r', { sourceId: '7', shareAudio: false }],
  ])
  // The test page's address doesn't have the app's own scheme, so the bridge leaves the check out.
  expect(bridge.securityCheck).toBeUndefined()
})

// The rows with the same platform differ only in version: 22631 shares sound and 19045 doesn't,
// while 15.1 has a picker and 14.5 hasn't.
test.each([
  ['win32', '10.0.22631', true, false],
  ['win32', '10.0.19045', false, false],
  ['darwin', '15.1', false, true],
  ['darwin', '14.5', false, false],
  ['linux', '6.1.0', false, false],
])('%s %s shares sound: %s, has a picker: %s', (platform, version, canShareSound, usesSystemPicker) => {
  const page = openPage(platform, version)
  installDesktopBridge(page.host)
  expect(page.bridge.screenShare).toMatchObject({ canShareSound, usesSystemPicker })
})

test('a security check tells its states until it ends, and an empty answer is a failure', async () => {
  const page = openPage()
  // Made directly, because `installDesktopBridge` offers no check at this page's address.
  const { solve } = createSecurityChecks(page.host)
  const onState = vi.fn()
  page.setAnswer('')
  // An unknown theme such as 'blue' falls back to 'dark', which the last line of this test
  // confirms.
  const { token } = solve({ siteKey: 'k', action: 'login', theme: 'blue' as 'dark' }, onState)
  // The request is still pending here, because its result is handled only once the test awaits. So
  // check 1 still has its listener, while the state for id 2 belongs to no check and is dropped.
  page.arrive(STATE_CHANNEL, 1, 'interactive')
  page.arrive(STATE_CHANNEL, 2, 'idle')
  await expect(token).rejects.toThrow('The security check did not finish.')
  // The rejection has removed the listener, so this late state must not show up in the calls.
  page.arrive(STATE_CHANNEL, 1, 'idle')
  expect(onState.mock.calls).toEqual([['interactive']])
  expect(page.sent[0]?.[1]).toEqual({ id: 1, siteKey: 'k', action: 'login', theme: 'dark' })
})

test('a change between light and dark is told once', async () => {
  const page = openPage()
  const root = document.documentElement
  // Set before the watcher starts, so 'dark' is the known theme and the first round sends nothing.
  root.className = 'dark'
  watchRootTheme(page.host)
  for (const [name, messages] of [
    ['dark', 0],
    ['light', 1],
    ['light', 1],
    ['dark', 2],
  ] as const) {
    // Setting 'light' a second time still touches the attribute, but the theme reads the same, so
    // the count stays at 1. Observers report after the current code has run, hence the wait.
    root.className = name
    await vi.waitFor(() => expect(page.sent).toHaveLength(messages))
  }
})

test('the strip shows the state of its window, also one that came before its page', () => {
  const page = openPage()
  // Uses the markup of the real page, so the test also notices when an action name in it no longer
  // fits the script.
  const html = readFileSync(resolve('desktop/pages/chrome.html'), 'utf8')
  document.body.innerHTML = /<body>([\s\S]*)<\/body>/.exec(html)?.[1] ?? ''
  const button = (action: string) => document.querySelector<HTMLButtonElement>(`[data-action="${action}"]`)
  installChromeStrip(page.host)
  const show = (factor: number, maximized = false) =>
    page.arrive(CHROME_STATE_CHANNEL, {
      maximized,
      focused: true,
      tint: '#ffffff',
      tone: 'light',
      zoom: { factor, min: 0.75, max: 1.5 },
    })
  // The factor equals the maximum, so zooming in must be off.
  show(1.5, true)
  expect(button('zoom-in')?.disabled).toBe(true)
  expect(button('toggle-maximize')?.ariaLabel ?? button('toggle-maximize')?.getAttribute('aria-label')).toBe(
    'Restore',
  )
  expect(button('zoom-reset')?.getAttribute('aria-label')).toBe('Zoom 150%, reset to actual size')
  // The first number has nothing to compare with, so it gets no class for a direction.
  expect(button('zoom-reset')?.firstElementChild?.className).toBe('')
  show(0.75)
  expect(button('zoom-reset')?.textContent).toBe('75%')
  // The number went from 150 to 75, so it is marked as fallen.
  expect(button('zoom-reset')?.firstElementChild?.className).toBe('fell')
  expect(button('zoom-out')?.disabled).toBe(true)
  // The fake platform is win32, so the tooltip joins 'Ctrl+' and the key '+'.
  expect(button('zoom-in')?.title).toBe('Zoom in (Ctrl++)')
  button('close')?.click()
  expect(page.sent.at(-1)).toEqual(['halvo:window-chrome-action', 'close'])
})
