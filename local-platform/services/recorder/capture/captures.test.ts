/*
 * Checks who may start another capture, which program is chosen for it, and whether a page shown
 * there can open windows. The first test calls a pure function, the second fakes installed
 * programs in a temporary folder, and the last drives a real browser against a local web server.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { findObstacle } from './captures'
import { findBrowser } from './findBrowser'
import { openCapturingBrowser } from './openCapturingBrowser'

// Of four places, three holders leave one free. In the second row ada holds at least half and bob
// meets without a capture, so she is refused; in the third, bob has one and no longer counts as
// waiting.
it.each([
  ['the last place, while nobody else is there', 'ada', ['ada', 'ada', 'ada'], ['ada'], true],
  ['the last place, while others meet', 'ada', ['ada', 'ada', 'ada'], ['ada', 'bob'], false],
  ['the last place, with others who have theirs', 'ada', ['ada', 'ada', 'bob'], ['ada', 'bob'], true],
  ['the last place, as somebody who has none', 'bob', ['ada', 'ada', 'ada'], ['ada', 'bob', 'cleo'], true],
  ['the last but one, while others meet', 'ada', ['ada', 'ada'], ['ada', 'bob'], true],
  ['one more than there are', 'bob', ['ada', 'ada', 'ada', 'ada'], ['bob'], false],
])('a host gets %s', (_, ownerId, holders, meeting, isGiven) => {
  expect(findObstacle(ownerId, holders, meeting) === null).toBe(isGiven)
})

it('captures with the full Chromium if CHROMIUM_PATH names the headless one, which has no tab to capture', () => {
  const folder = mkdtempSync(join(tmpdir(), 'browsers-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  const [full, shell] = ['chromium', 'chromium-headless-shell'].map((name) => join(folder, name))
  // Links to the running Node program pass the check for executables, and nothing here starts
  // them.
  for (const path of [full, shell]) symlinkSync(process.execPath, path ?? '')
  vi.stubEnv('PATH', folder)
  vi.stubEnv('CHROMIUM_PATH', shell)
  expect(findBrowser()).toBe(full)
})

it.skipIf(!findBrowser())(
  'lets no web page on stage open windows on the server',
  async () => {
    const asked: (string | undefined)[] = []
    const site = createServer((request, answer) => {
      asked.push(request.url)
      answer.writeHead(200, { 'Content-Type': 'text/html' })
      // A blocked window makes `open` return null, and only then is /refused requested.
      answer.end("<script>if (!open('/window')) fetch('/refused')</script>")
    })
    await once(site.listen(0, '127.0.0.1'), 'listening')
    const browser = await openCapturingBrowser({
      program: findBrowser() ?? '',
      address: `http://127.0.0.1:${(site.address() as AddressInfo).port}/`,
      onPackets: () => {},
      onLost: () => {},
    })
    onTestFinished(async () => {
      await browser.close()
      site.close().closeAllConnections()
    })
    // The browser counts as open once the document has loaded, perhaps before this request
    // arrives.
    await expect.poll(() => asked, { timeout: 5_000 }).toContain('/refused')
  },
  30_000,
)
