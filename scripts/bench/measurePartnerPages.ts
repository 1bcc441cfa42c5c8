/*
 * Loads two pages for partners side by side in one browser and reports the weight of their
 * scripts. Each visit signs in as the same person on a page of its own, and ends when a text that
 * belongs to that screen is visible.
 */
import { type Browser, chromium } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { followScripts } from './followScripts'
import { PASSWORD, signIn } from './measureConsole'
import { withPlatform } from './withPlatform'

const PAGES = [
  { name: 'agency portal', path: '/agency', shows: 'Room Status' },
  { name: 'co-host dashboard', path: '/CoHostDashboard', shows: 'Always here to help' },
]

async function measureFirstLoad(
  browser: Browser,
  origin: string,
  { name, path, shows }: (typeof PAGES)[number],
): Promise<Figure> {
  // A page made directly from the browser gets its own context, so the parallel visits share
  // neither session nor cache.
  const page = await browser.newPage()
  // Follows from before the sign-in, because requests made earlier than this can't be seen
  // afterwards.
  const loaded = followScripts(page)
  await signIn(page, origin, 'alma@example.com')
  await page.goto(origin + path)
  await page.getByText(shows).waitFor()
  const { kilobytes } = await loaded()
  return { what: `${name}: scripts of the first load`, measured: kilobytes, aim: 250, unit: 'kB' }
}

/** Says what a first visit to the agency portal and to the co-host dashboard loads. */
export const measurePartnerPages = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      // Awaited here, so that the browser stays open until both visits are done.
      return await Promise.all(PAGES.map((page) => measureFirstLoad(browser, origin, page)))
    } finally {
      await browser.close()
    }
  })
