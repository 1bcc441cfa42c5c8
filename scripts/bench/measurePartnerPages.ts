import { gzipSync } from 'node:zlib'
import { type Browser, chromium } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { PASSWORD, signIn } from './measureConsole'
import { withPlatform } from './withPlatform'

const PAGES = [
  { name: 'Agency portal', path: '/agency', shows: 'Room Status' },
  { name: 'Co-host dashboard', path: '/CoHostDashboard', shows: 'Always here to help' },
]

async function measureFirstLoad(
  browser: Browser,
  origin: string,
  { name, path, shows }: (typeof PAGES)[number],
) {
  const page = await browser.newPage()
  const scripts: Promise<Buffer>[] = []
  page.on('response', (answer) => {
    if (answer.request().resourceType() === 'script') scripts.push(answer.body())
  })
  await signIn(page, origin, 'alma@example.com')
  await page.goto(origin + path)
  await page.getByText(shows).waitFor()
  page.removeAllListeners('response')
  const bytes = (await Promise.all(scripts)).reduce((sum, script) => sum + gzipSync(script).length, 0)
  return `${name}: ${Math.round(bytes / 1000)} kB of JavaScript, gzipped (aim: 250 or less)`
}

/** Says what a first visit to the agency portal and to the co-host dashboard loads. */
export const measurePartnerPages = (): Promise<string> =>
  withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      return (await Promise.all(PAGES.map((page) => measureFirstLoad(browser, origin, page)))).join('\n')
    } finally {
      await browser.close()
    }
  })
