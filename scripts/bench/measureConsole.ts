import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { withPlatform } from './withPlatform'

const PASSWORD = 'a password for the bench'
const SECTIONS = ['Rooms', 'Sessions', 'Studio Assets', 'Dashboard']

async function signIn(page: Page, origin: string) {
  const answer = await page.request.post(`${origin}/api/auth/login`, {
    data: { email: 'host@example.com', password: PASSWORD },
  })
  const { token } = (await answer.json()) as { token: string }
  await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
}

/** Every script of the home page, gzipped; also those that load beside the first screen. */
async function measureFirstLoad(page: Page, origin: string): Promise<number> {
  const sizes: Promise<number>[] = []
  page.on('response', (answer) => {
    if (answer.request().resourceType() === 'script')
      sizes.push(
        answer.body().then(
          (body) => gzipSync(body).length,
          () => 0,
        ),
      )
  })
  await page.goto(`${origin}/Dashboard`, { waitUntil: 'networkidle' })
  return Math.round((await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1024)
}

/** From the press on a sidebar item that has been pointed at, to the frame that shows its section. */
async function measureSectionChange(page: Page, name: string): Promise<number> {
  const item = page
    .getByRole('navigation', { name: 'Admin navigation' })
    .getByRole('button', { name, exact: true })
  await item.hover()
  await page.waitForTimeout(500)
  return item.evaluate(async (button: HTMLElement) => {
    const before = document.querySelector('main')
    const startMs = performance.now()
    button.click()
    while (document.querySelector('main') === before || document.querySelector('main .sl--page'))
      await new Promise(requestAnimationFrame)
    return Math.round(performance.now() - startMs)
  })
}

export const measureConsole = (): Promise<string> =>
  withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
      await signIn(page, origin)
      const lines = [
        `Console, first load of the home page: ${await measureFirstLoad(page, origin)} kB (aim: 250)`,
      ]
      for (const name of SECTIONS)
        lines.push(`  ${name} shows after ${await measureSectionChange(page, name)} ms (aim: 100)`)
      return lines.join('\n')
    } finally {
      await browser.close()
    }
  })
