import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { withPlatform } from './withPlatform'

const PASSWORD = 'a password for the bench'
const SECTIONS = ['Rooms', 'Sessions', 'Studio Assets', 'Dashboard']
const ROOM_COUNT = 500

async function signIn(page: Page, origin: string): Promise<string> {
  const answer = await page.request.post(`${origin}/api/auth/login`, {
    data: { email: 'host@example.com', password: PASSWORD },
  })
  const { token } = (await answer.json()) as { token: string }
  await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
  return token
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

/** The longest task while a list of many rooms opens and is scrolled to its end; browsers report those over 50 ms. */
async function measureManyRooms(page: Page, origin: string, token: string): Promise<string> {
  for (let number = 1; number <= ROOM_COUNT; number++)
    await page.request.post(`${origin}/api/rooms`, {
      headers: { authorization: `Bearer ${token}` },
      data: { roomName: `Bench room ${number}` },
      failOnStatusCode: true,
    })
  await page.reload({ waitUntil: 'networkidle' })
  const tasks = await page.evaluateHandle(() => {
    const durations: number[] = []
    new PerformanceObserver((list) =>
      durations.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' })
    return durations
  })
  const takeLongest = () =>
    tasks.evaluate((all) => (all.length > 0 ? `${Math.max(...all.splice(0))} ms` : 'under 50 ms'))
  await measureSectionChange(page, 'Rooms')
  await page.getByRole('article').first().waitFor()
  const opening = await takeLongest()
  await page.waitForFunction(
    (count) => {
      document.querySelector('main')?.scrollBy(0, 200)
      return document.querySelectorAll('main article').length >= count
    },
    ROOM_COUNT,
    { timeout: 120_000 },
  )
  return `  ${ROOM_COUNT} rooms, longest task: opening ${opening}, scrolling ${await takeLongest()} (aim: 50)`
}

export const measureConsole = (): Promise<string> =>
  withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
      const token = await signIn(page, origin)
      const lines = [
        `Console, first load of the home page: ${await measureFirstLoad(page, origin)} kB (aim: 250)`,
      ]
      for (const name of SECTIONS)
        lines.push(`  ${name} shows after ${await measureSectionChange(page, name)} ms (aim: 100)`)
      lines.push(await measureManyRooms(page, origin, token))
      return lines.join('\n')
    } finally {
      await browser.close()
    }
  })
