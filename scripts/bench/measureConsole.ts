import { type Browser, chromium, type Locator, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { followScripts } from './followScripts'
import { traceTasks } from './measureStage'
import { withPlatform } from './withPlatform'

export const PASSWORD = 'a password for the bench'
const SECTIONS = ['Rooms', 'Sessions', 'Studio Assets', 'Dashboard']
const ROOM_COUNT = 500
const SETTLE_MS = 500
const AT_REST_MS = 4_000

export async function signIn(page: Page, origin: string, email = 'host@example.com'): Promise<string> {
  const answer = await page.request.post(`${origin}/api/auth/login`, {
    data: { email, password: PASSWORD },
  })
  const { token } = (await answer.json()) as { token: string }
  await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
  return token
}

export async function openHome(page: Page, origin: string) {
  await page.goto(`${origin}/Dashboard`, { waitUntil: 'commit' })
  // On a busy machine the network falls idle long before the page is whole.
  await page.getByText('Room link').waitFor()
  await page.waitForTimeout(SETTLE_MS)
}

/** The home page with all that it loads later: on the first move of the pointer, and after a quiet while. */
async function openAtRest(page: Page, origin: string) {
  await openHome(page, origin)
  await page.mouse.move(700, 10)
  await page.mouse.move(700, 20)
  await page.waitForTimeout(AT_REST_MS)
}

/**
 * On a busy machine, scripts that load later than the first screen could arrive before it, and
 * would be counted.
 */
export async function holdBackSpareScripts(page: Page) {
  await page.route('**/holds-the-load.png', () => {}, { times: 1 })
  await page.addInitScript(() => (new Image().src = '/holds-the-load.png'))
}

/** Every script of the home page, gzipped; also those that load beside the first screen. */
async function measureFirstLoad(page: Page, origin: string) {
  const loaded = followScripts(page)
  await holdBackSpareScripts(page)
  await openHome(page, origin)
  return loaded()
}

/** The sidebar's item of a section, pointed at: that alone loads the section's scripts and styles. */
async function pointAtSection(page: Page, name: string): Promise<Locator> {
  const item = page
    .getByRole('navigation', { name: 'Admin navigation' })
    .getByRole('button', { name, exact: true })
  await item.hover()
  await page.waitForTimeout(500)
  return item
}

/** From the press on a section's item to the frame that shows the section. */
const measureSectionChange = (item: Locator): Promise<number> =>
  item.evaluate(async (button: HTMLElement) => {
    const before = document.querySelector('main')
    const startMs = performance.now()
    button.click()
    while (document.querySelector('main') === before || document.querySelector('main .sl--page'))
      await new Promise(requestAnimationFrame)
    return Math.round(performance.now() - startMs)
  })

/** The longest task while a list of many rooms opens and is scrolled to its end. */
async function measureManyRooms(
  browser: Browser,
  page: Page,
  origin: string,
  token: string,
): Promise<Figure[]> {
  for (let number = 1; number <= ROOM_COUNT; number++)
    await page.request.post(`${origin}/api/rooms`, {
      headers: { authorization: `Bearer ${token}` },
      data: { roomName: `Bench room ${number}` },
      failOnStatusCode: true,
    })
  await openAtRest(page, origin)
  const rooms = await pointAtSection(page, 'Rooms')
  const opening = await traceTasks(browser, page, async () => {
    await measureSectionChange(rooms)
    await page.locator('main article').first().waitFor()
  })
  const scrollOn = (count: number) => {
    document.querySelector('main')?.scrollBy(0, 120)
    return document.querySelectorAll('main article').length >= count
  }
  const scrolling = await traceTasks(browser, page, async () => {
    await page.waitForFunction(scrollOn, ROOM_COUNT, { timeout: 120_000 })
  })
  return [
    {
      what: `a list of ${ROOM_COUNT} rooms opens: longest task`,
      measured: Math.max(...opening),
      aim: 50,
      unit: 'ms',
    },
    {
      what: `a list of ${ROOM_COUNT} rooms scrolls: longest task`,
      measured: Math.max(...scrolling),
      aim: 50,
      unit: 'ms',
    },
  ]
}

export const measureConsole = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
      const token = await signIn(page, origin)
      const visit = await browser.newPage({ viewport: { width: 1440, height: 900 } })
      await signIn(visit, origin)
      const { kilobytes, files } = await measureFirstLoad(visit, origin)
      const figures: Figure[] = [
        { what: 'console home: scripts of the first load', measured: kilobytes, aim: 250, unit: 'kB' },
        { what: 'console home: their files', measured: files, unit: 'files' },
      ]
      await visit.close()
      await openAtRest(page, origin)
      for (const name of SECTIONS)
        figures.push({
          what: `section "${name}" shows`,
          measured: await measureSectionChange(await pointAtSection(page, name)),
          aim: 100,
          unit: 'ms',
        })
      return [...figures, ...(await measureManyRooms(browser, page, origin, token))]
    } finally {
      await browser.close()
    }
  })
