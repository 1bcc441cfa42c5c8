import { type Browser, chromium, type Page } from 'playwright-core'
import { countOpenMedia, countReceived, probeMedia } from '../../e2e/support/mediaProbe'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { type Figure, medianOf } from './figures'
import { withPlatform } from './withPlatform'

const PASSWORD = 'a password for the bench'
const VISITS = 20
const TIMED_VISITS = 10
/** A break that the network bridges by itself, and one after which the engine joins again. */
const CUTS_SECONDS = [3, 20]
/** People look at themselves for a moment before they join. */
const PREVIEW_MS = 1_000
const HOST_PICTURE = '[data-tile-root][aria-label^="Hana"] video'

const joinButton = (page: Page) => page.getByRole('button', { name: 'Join', exact: true })

async function openPrejoin(browser: Browser, origin: string, isHost: boolean): Promise<Page> {
  const page = await browser.newPage({ permissions: ['camera', 'microphone'] })
  await probeMedia(page)
  if (isHost) {
    const data = { email: 'host@example.com', password: PASSWORD }
    const answer = await page.request.post(`${origin}/api/auth/login`, { data })
    const { token } = (await answer.json()) as { token: string }
    await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
  }
  await page.goto(`${origin}/demo`)
  return page
}

/**
 * Presses Join and waits for the host's first picture. Measured in the page, because Playwright
 * would notice it late.
 */
async function timeFirstPicture(page: Page): Promise<number> {
  await page.getByLabel('Your name').fill('Gus')
  await page.waitForTimeout(PREVIEW_MS)
  return joinButton(page).evaluate(async (button: HTMLElement, selector) => {
    const startedAt = performance.now()
    button.click()
    while (
      !document.querySelector<HTMLVideoElement>(selector)?.videoWidth &&
      performance.now() - startedAt < 30_000
    )
      await new Promise((done) => setTimeout(done, 5))
    return performance.now() - startedAt
  }, HOST_PICTURE)
}

/** From the end of a break until picture and sound arrive again. */
async function timeComeback(page: Page, origin: string, seconds: number): Promise<number> {
  await page.request.post(`${origin}/local/faults`, { data: { switch: 'media.cut', seconds } })
  const backAt = performance.now() + seconds * 1_000
  await page.waitForTimeout(seconds * 1_000)
  while (performance.now() - backAt < 60_000) {
    const { pictures, sound } = await countReceived(page)
    if (pictures > 0 && sound > 0) break
    await page.waitForTimeout(25)
  }
  return performance.now() - backAt
}

async function leave(page: Page) {
  await page.getByRole('button', { name: 'Leave', exact: true }).click()
  await page.waitForURL(/ExitPage/)
  await page.getByText('Leaving session…').waitFor({ state: 'detached' })
}

/**
 * Returns to the room's link without reloading the page, so that everything that a visit leaves in
 * memory adds up.
 */
const returnToRoom = (page: Page) =>
  page.evaluate(() => {
    history.pushState(null, '', '/demo')
    dispatchEvent(new PopStateEvent('popstate'))
  })

async function measureVisits(origin: string, hostBrowser: Browser, guestBrowser: Browser): Promise<Figure[]> {
  const host = await openPrejoin(hostBrowser, origin, true)
  await host.getByLabel('Your name').fill('Hana')
  await joinButton(host).click()
  await host.locator('[data-studio-inside]').waitFor()

  const guest = await openPrejoin(guestBrowser, origin, false)
  const times: number[] = []
  const comebacks: Figure[] = []
  for (let visit = 1; visit <= VISITS; visit += 1) {
    if (visit > 1) await returnToRoom(guest)
    times.push(Math.round(await timeFirstPicture(guest)))
    for (const seconds of visit === VISITS ? CUTS_SECONDS : [])
      comebacks.push({
        what: `picture and sound again after a cut of ${seconds} s`,
        measured: Math.round(await timeComeback(guest, origin, seconds)),
        aim: 3_000,
        unit: 'ms',
      })
    await leave(guest)
  }
  await guest.waitForTimeout(PREVIEW_MS)
  const left = await countOpenMedia(guest)
  const timed = times.slice(0, TIMED_VISITS)
  const slowest = Math.max(...timed)
  return [
    { what: 'press on Join to first remote picture', measured: medianOf(timed), aim: 1_000, unit: 'ms' },
    { what: `the same, slowest of ${TIMED_VISITS}`, measured: slowest, aim: 1_500, unit: 'ms' },
    ...comebacks,
    { what: `left open after ${VISITS} visits`, measured: left.connections, aim: 0, unit: 'connections' },
    { what: `left open after ${VISITS} visits`, measured: left.tracks, aim: 0, unit: 'tracks' },
    {
      what: `left open after ${VISITS} visits`,
      measured: left.audioContexts,
      aim: 0,
      unit: 'audio contexts',
    },
  ]
}

/**
 * Measures how soon people see each other, at first and after a break, and how much memory a visit
 * leaves behind.
 */
export const measureMedia = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: PASSWORD } }, async (origin) => {
    // Two people in browsers of their own, as in life.
    const launch = () => chromium.launch(launchOptionsFor('sized'))
    const browsers = await Promise.all([launch(), launch()])
    try {
      return await measureVisits(origin, ...browsers)
    } finally {
      await Promise.all(browsers.map((browser) => browser.close()))
    }
  })
