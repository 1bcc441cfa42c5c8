/*
 * Plays the same visit in a plain browser, in the phone app's setting and in the desktop shell,
 * and weighs the scripts that contain the phone app's code. Each visit signs in, joins a room and
 * collects script addresses, whose texts are then searched for telltale words. The three run one
 * after another against one platform, and each leaves the room before the next one joins.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type Page } from 'playwright-core'
import { buildShell } from '../../desktop/buildShell'
import { ChromiumRuntime } from '../../desktop/stand-in/chromium/ChromiumRuntime'
import { startShell } from '../../desktop/startShell'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { runInPhoneApp } from '../../e2e/support/phoneApp'
import type { Figure } from './figures'
import { kilobytesOf } from './followScripts'
import { PASSWORD, signIn } from './measureConsole'
import { withPlatform } from './withPlatform'

/** Words that only occur in the phone app's code. */
const PHONE_CODE =
  /\[Native(Client|Tiles|Camera|Screen)]|setRemoteVolume|requestAudioFocus|MIC_PERMISSION_DENIED/

async function weighPhoneCode(page: Page, origin: string): Promise<number> {
  // A set, so that a script requested again on a later page is weighed once.
  const scripts = new Set<string>()
  page.on('request', (request) => request.url().endsWith('.js') && scripts.add(request.url()))
  await signIn(page, origin)
  await page.goto(`${origin}/demo`)
  await page.getByLabel('Your name').fill('Hana')
  await page.getByRole('button', { name: 'Join', exact: true }).click()
  await page.locator('[data-studio-inside]').waitFor()
  // Fetches the files again outside the page, since the search needs their text and the listener
  // only kept addresses.
  const texts = await Promise.all([...scripts].map(async (address) => (await fetch(address)).text()))
  // Leaves the room, so that the next page can join as the host.
  await page.goto(`${origin}/Dashboard`)
  // A file counts with its whole weight as soon as one of the words occurs in it. Files that
  // mention standInScreen are left out even if they match.
  const ofPhone = texts.filter((text) => PHONE_CODE.test(text) && !text.includes('standInScreen'))
  return kilobytesOf(ofPhone)
}

async function weighInShell(browser: Browser, origin: string): Promise<number> {
  const scratch = await mkdtemp(join(tmpdir(), 'halvo-shell-'))
  const [folder, dataFolder] = [join(scratch, 'shell'), join(scratch, 'data')]
  // The shell gets a new context of the browser it is given, so it starts without the session of
  // the earlier visits.
  const host = await ChromiumRuntime.open(await browser.newContext(), { dataFolder, devOrigin: origin })
  // Silences the shell's messages about its pages, which would mix with the results.
  const { log, info, warn } = console
  for (const method of ['log', 'info', 'warn'] as const) console[method] = () => {}
  try {
    await buildShell(folder)
    await startShell(host.createRuntime(), { folder, env: { HALVO_DESKTOP_DEV_URL: origin } })
    await host.grantPermissions()
    const { app } = await host.pagesOf()
    await app.getByRole('textbox', { name: 'Email' }).waitFor()
    // The await matters: without it, the finally block would close the shell while the visit is
    // still running.
    return await weighPhoneCode(app, origin)
  } finally {
    // Closes the shell before its folders are deleted, and gives the console its own methods back
    // before the results are printed.
    await host.close()
    Object.assign(console, { log, info, warn })
    await rm(scratch, { recursive: true, force: true })
  }
}

async function measure(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const inBrowser = await weighPhoneCode(await browser.newPage(), origin)
    const phone = await browser.newPage()
    await runInPhoneApp(phone)
    const inApp = await weighPhoneCode(phone, origin)
    const inShell = await weighInShell(browser, origin)
    return [
      { what: "the phone app's code in a browser", measured: inBrowser, aim: 0, unit: 'kB' },
      { what: "the phone app's code in the desktop shell", measured: inShell, aim: 0, unit: 'kB' },
      { what: "the phone app's code in the phone app", measured: inApp, unit: 'kB' },
    ]
  } finally {
    await browser.close()
  }
}

/** Says who loads the code of the phone's own engine. */
export const measurePhoneApp = (): Promise<Figure[]> =>
  withPlatform({ hasDevPages: true, demoHost: { password: PASSWORD } }, measure)
