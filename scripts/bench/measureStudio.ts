import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { weighFiles } from './followScripts'
import { withPlatform } from './withPlatform'

/** Long enough for the page's first requests. Those after joining come much later. */
const FIRST_REQUESTS_MS = 1_500

/** The scripts that the page has requested by the time the live Studio is shown. */
async function listScripts(page: Page): Promise<string[]> {
  await page.locator('[data-studio-layout]').waitFor()
  await page.waitForTimeout(FIRST_REQUESTS_MS)
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  return [...new Set(loaded.filter((address) => address.endsWith('.js')))]
}

/**
 * Opens the live Studio as a guest: first through the prejoin screen, then by reloading, which
 * skips that screen.
 * The room's door never answers, so scripts that are only loaded after joining don't count.
 */
async function listBothWays(origin: string): Promise<{ byPrejoin: string[]; byReload: string[] }> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    await page.route('**/agora/rtc-token', () => {})
    await page.goto(`${origin}/demo`)
    await page.getByLabel('Your name').fill('Gus')
    await page.getByRole('button', { name: 'Join', exact: true }).click()
    const byPrejoin = await listScripts(page)
    await page.reload()
    return { byPrejoin, byReload: await listScripts(page) }
  } finally {
    await browser.close()
  }
}

/** Everything that the live Studio loads to show the stage and for its sound. */
export const listFirstScripts = async (origin: string): Promise<string[]> =>
  (await listBothWays(origin)).byReload

/** The media network's client is loaded separately. The page can use the vendor's or our own. */
const isMediaClient = (address: string) => /\/localMediaEngine-/.test(address)

async function measure(origin: string): Promise<Figure[]> {
  const { byPrejoin, byReload } = await listBothWays(origin)
  const ofPage = byReload.filter((address) => !isMediaClient(address))
  return [
    {
      what: 'live Studio before its lazy parts: scripts',
      measured: await weighFiles(ofPage),
      aim: 350,
      unit: 'kB',
    },
    { what: 'live Studio before its lazy parts: their files', measured: ofPage.length, unit: 'files' },
    {
      what: 'beside them, the client of the local media network',
      measured: await weighFiles(byReload.filter(isMediaClient)),
      unit: 'kB',
    },
    {
      what: 'first visit: all of these, the prejoin screen and its menus',
      measured: await weighFiles(byPrejoin),
      unit: 'kB',
    },
  ]
}

/** Measures what a guest has loaded when the live Studio is shown. */
export const measureStudio = (): Promise<Figure[]> => withPlatform({}, measure)
