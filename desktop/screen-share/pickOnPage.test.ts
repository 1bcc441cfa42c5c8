// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import {
  chooseScreenShareSource,
  getPendingScreenSharePick,
  isScreenSharePickRefused,
  prepareScreenSharePick,
  refreshScreenShareSources,
  subscribeScreenSharePicks,
} from '@/lib/platform/screenSharePicks'
import type { BridgeHost } from '../bridges/BridgeHost'
import { installDesktopBridge } from '../bridges/installDesktopBridge'
import { StandInChannels } from '../stand-in/StandInChannels'
import { startTestShell, type TestShell } from '../testing/startTestShell'

// Takes away what connectPage put on the window, so that no bridge outlives its test.
afterEach(() => {
  delete window.halvoDesktop
})

/** Joins the application's own code to the main process, as the runtime does. */
function connectPage(shell: TestShell): void {
  const page = shell.page()
  const arriving = new StandInChannels()
  // What the shell sends to the page is emitted on the channels that the bridge listens to. The
  // empty object takes the place of Electron's event, which listeners get as their first argument.
  page.send = (channel, ...values) => void arriving.emit(channel, {}, ...values)
  installDesktopBridge({
    contextBridge: {
      // Puts the bridge straight on the window, because the page and the bridge share one world in
      // this test.
      exposeInMainWorld: (name: string, value: unknown) => Object.assign(window, { [name]: value }),
    },
    ipcRenderer: Object.assign(arriving, {
      // Both directions back to the shell name this page as the sender, which the shell needs to
      // tell who asks.
      send: (channel: string, ...values: unknown[]) => shell.tell(page, channel, ...values),
      invoke: (channel: string, ...values: unknown[]) => shell.ask(page, channel, ...values),
    }),
    system: { platform: 'win32', version: '10.0.22631', shellRuntime: '45', browserEngine: '156' },
  } as unknown as BridgeHost)
}

test('the picker of the application chooses what the shell then shares', async () => {
  const shell = await startTestShell()
  connectPage(shell)
  const share = () => {
    prepareScreenSharePick('screen')
    const facts = { securityOrigin: 'halvo-studio://app', audioRequested: true }
    return shell.session().capture(shell.page().frame, facts)
  }
  // Subscribing stands for an open picker, and the returned function closes it.
  const closePicker = subscribeScreenSharePicks(() => {})
  const chosen = share()
  // The pick arrives only after the shell has listed its sources, so the test polls for it instead
  // of reading it at once.
  await vi.waitFor(() => expect(getPendingScreenSharePick()).toMatchObject({ systemAudio: true }))
  // Simulates a window opened while the picker is showing. The refreshed list replaces the one on
  // the page, so Slides is then the only entry.
  shell.sources = [{ id: 'window:7:0', name: 'Slides' }]
  await refreshScreenShareSources()
  expect(getPendingScreenSharePick()).toMatchObject({ sources: [{ name: 'Slides', kind: 'window' }] })
  chooseScreenShareSource({ sourceId: 'window:7:0', shareAudio: true })
  expect(await chosen).toEqual({ video: shell.sources[0], audio: expect.any(String) })

  const abandoned = share()
  await vi.waitFor(() => expect(getPendingScreenSharePick()).not.toBeNull())
  // Closing without a choice has to reach the shell as a refusal; otherwise the capture would keep
  // waiting.
  closePicker()
  expect(await abandoned).toBeNull()
  expect(isScreenSharePickRefused()).toBe(true)
})
