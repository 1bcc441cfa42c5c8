import { chromium } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { weighFiles } from './followScripts'
import { withPlatform } from './withPlatform'

/** The addresses of the scripts that a guest has loaded when the live Studio stands. */
export async function listFirstScripts(origin: string): Promise<string[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    // The door never answers: the live page stands, and nothing of it has been asked for later.
    await page.route('**/agora/rtc-token', () => {})
    await page.goto(`${origin}/demo`)
    await page.getByLabel('Your name').fill('Gus')
    await page.getByRole('button', { name: 'Join', exact: true }).click()
    await page.locator('[data-studio-layout]').waitFor()
    const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
    return [...new Set(loaded.filter((address) => address.endsWith('.js')))]
  } finally {
    await browser.close()
  }
}

async function measure(origin: string): Promise<Figure[]> {
  const scripts = await listFirstScripts(origin)
  return [
    { what: 'room link to live Studio: scripts', measured: await weighFiles(scripts), aim: 350, unit: 'kB' },
    { what: 'room link to live Studio: their files', measured: scripts.length, unit: 'files' },
  ]
}

/** Says what a guest has loaded when the live Studio stands. */
export const measureStudio = (): Promise<Figure[]> => withPlatform({}, measure)
