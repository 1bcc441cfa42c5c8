import { readdirSync } from 'node:fs'
import type { WebPreferences } from 'electron'
import { expect, test } from 'vitest'
import { DESKTOP_CHANNELS, SOLVE_CHANNEL } from '@protocol/desktopChannels'
import { appId } from './packaging/packaging.json'
import { startTestShell } from './testing/startTestShell'

/** Every page must have these settings. Otherwise, only the names below are allowed. */
const SAFE = { contextIsolation: true, nodeIntegration: false, sandbox: true, webSecurity: true }
const HARMLESS = ['preload', 'zoomFactor', 'spellcheck', 'partition']

test('no window of the shell has a page that can reach the machine', async () => {
  const shell = await startTestShell()
  shell.openFrom(shell.page(), 'halvo-studio://app/Studio')
  void shell.ask(shell.page(), SOLVE_CHANNEL, { id: 1, siteKey: 'key', action: 'login' })
  const views = shell.windows.flatMap((win) => shell.views.get(win) ?? [])
  expect(views).toHaveLength(5)
  for (const { webContents } of views) {
    const { preferences } = webContents
    expect(preferences).toMatchObject(SAFE)
    const others = Object.keys(preferences).filter((name) => !(name in SAFE))
    expect(HARMLESS).toEqual(expect.arrayContaining(others))
    expect(preferences.preload).toMatch(/\/dist\/(app|chrome|securityCheck)Bridge\.cjs$/)
  }
})

test('the engine makes the pages of further windows with the same settings', async () => {
  const shell = await startTestShell()
  const { overrideBrowserWindowOptions } = shell.page().open('halvo-studio://app/Studio')
  const settings: WebPreferences | undefined = overrideBrowserWindowOptions?.webPreferences
  expect(settings).toEqual(shell.page().preferences)
})

test('the first window finds every policy in place, and waits for neither menu nor updater', async () => {
  let found: object = {}
  await startTestShell({
    platform: 'darwin',
    systemVersion: '15.1',
    prepare: (shell) => {
      const noAnswer = shell.protocol.serve
      const openWindow = shell.app.openWindow.bind(shell.app)
      shell.app.openWindow = (options) => {
        found = {
          servesApp: shell.protocol.serve !== noAnswer,
          mayLocate: shell.session().isAllowed('geolocation', 'halvo-studio://app'),
          hears: shell.channels.listenerCount(DESKTOP_CHANNELS.liveSession),
          menus: shell.menus.length,
          hasUpdater: shell.updater.listenerCount('error') > 0,
        }
        return openWindow(options)
      }
    },
  })
  expect(found).toEqual({ servesApp: true, mayLocate: false, hears: 1, menus: 0, hasUpdater: false })
})

test('an installed app shows the build, has no debugging port and hides its window until the page is there', async () => {
  const shell = await startTestShell({ env: { HALVO_DESKTOP_DEV_URL: 'http://127.0.0.1:9' } })
  expect(shell.page().getURL()).toBe('halvo-studio://app/')
  expect(shell.app.switches.size).toBe(0)
  expect(shell.page().hasDevTools).toBe(false)
  expect(shell.window().options.show).toBe(false)
  expect(shell.window().isVisible()).toBe(true)
  expect(shell.protocol.schemes).toMatchObject([{ scheme: 'halvo-studio', privileges: { secure: true } }])
  expect(shell.menus).toEqual([null])
  expect(shell.app.userModelId).toBe(appId)
})

test('from its sources it shows the development server', async () => {
  const plain = await startTestShell({ isPackaged: false })
  expect(plain.page().getURL()).toBe('http://127.0.0.1:3000')
  expect(plain.app.switches.get('remote-debugging-port')).toBe('9222')
  expect(await plain.updateStatus()).toEqual({ phase: 'unavailable', reason: 'dev' })

  const env = {
    HALVO_DESKTOP_DEV_URL: 'http://127.0.0.1:4100/x',
    HALVO_DESKTOP_REMOTE_DEBUGGING_PORT: '0',
  }
  const other = await startTestShell({ isPackaged: false, env })
  expect(other.page().getURL()).toBe('http://127.0.0.1:4100/x')
  expect(other.app.switches.size).toBe(0)
})

test.each([
  { platform: 'win32', quits: true },
  { platform: 'linux', quits: true },
  { platform: 'darwin', quits: false },
] as const)('closing the last window on $platform ends the app: $quits', async ({ platform, quits }) => {
  const shell = await startTestShell({ platform, systemVersion: '14.5' })
  shell.window().close()
  expect(shell.windows).toHaveLength(0)
  expect(shell.app.hasQuit).toBe(quits)
  if (quits) return
  shell.app.emit('activate')
  shell.app.emit('activate')
  expect(shell.windows).toHaveLength(1)
})

test('the shell leaves nothing behind but its zoom', async () => {
  const shell = await startTestShell()
  await shell.run('zoom-in')
  expect(readdirSync(shell.folder)).toEqual(['zoom.json'])
})
