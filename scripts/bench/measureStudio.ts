import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { withPlatform } from './withPlatform'

async function weighScripts(page: Page): Promise<string> {
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const scripts = new Set(loaded.filter((address) => address.endsWith('.js')))
  let bytes = 0
  for (const address of scripts) bytes += gzipSync(await (await fetch(address)).arrayBuffer()).length
  return `${Math.round(bytes / 1024)} kB of script gzipped (350 or less before lazy parts), in ${scripts.size} files`
}

async function measure(origin: string): Promise<string> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    // The door never answers: the live page stands, and nothing of it has been asked for later.
    await page.route('**/agora/rtc-token', () => {})
    await page.goto(`${origin}/demo`)
    await page.getByLabel('Your name').fill('Gus')
    await page.getByRole('button', { name: 'Join', exact: true }).click()
    await page.locator('[data-studio-layout]').waitFor()
    return `From a room link to the live Studio, with prejoin and media network: ${await weighScripts(page)}`
  } finally {
    await browser.close()
  }
}

/** Says what a guest has loaded when the live Studio stands. */
export const measureStudio = (): Promise<string> => withPlatform({}, measure)
