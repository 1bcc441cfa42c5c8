import { chromium, type Browser } from 'playwright-core'
import { needChromium } from '../findChromium'
import type { Figure } from './figures'
import { followScripts } from './followScripts'
import { withPlatform } from './withPlatform'

/** The sign-in page shows the size of the page frame. The other two have their own aims. */
const PAGES = [
  { path: '/Login', name: 'sign-in page', aim: 150 },
  { path: '/SignUp', name: 'sign-up page', aim: 150 },
  { path: '/demo', name: 'room link' },
]

/** A mid-range phone on a slow mobile network, as browsers' own audits define it. */
const SLOW_PHONE = {
  latency: 150,
  downloadThroughput: (1.6 * 1024 * 1024) / 8,
  uploadThroughput: (750 * 1024) / 8,
}
const SLOW_PHONE_CPU = 4

/** What a first visit loads: every script, gzipped, whether the server compresses or not. */
export async function measureScripts(browser: Browser, address: string) {
  const context = await browser.newContext()
  const page = await context.newPage()
  const loaded = followScripts(page)
  await page.goto(address, { waitUntil: 'load' })
  await page.waitForTimeout(500)
  const scripts = await loaded()
  await context.close()
  return scripts
}

/** When something appears first on such a phone: any content, or `awaited`. */
export async function measureFirstPaint(browser: Browser, address: string, awaited?: string) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true })
  const page = await context.newPage()
  const tools = await context.newCDPSession(page)
  await tools.send('Network.emulateNetworkConditions', { offline: false, ...SLOW_PHONE })
  await tools.send('Emulation.setCPUThrottlingRate', { rate: SLOW_PHONE_CPU })
  await page.goto(address, { waitUntil: 'commit' })
  const shownAt = await page.waitForFunction(
    (selector) =>
      selector
        ? document.querySelector(selector) && performance.now()
        : performance.getEntriesByName('first-contentful-paint')[0]?.startTime,
    awaited,
    { timeout: 60_000 },
  )
  const paintMs = Number(await shownAt.jsonValue())
  await context.close()
  return Math.round(paintMs)
}

async function measureVisits(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch({ executablePath: needChromium() })
  try {
    const figures: Figure[] = []
    for (const { path, name, aim } of PAGES) {
      const { kilobytes, files } = await measureScripts(browser, origin + path)
      const paintMs = await measureFirstPaint(browser, origin + path)
      figures.push(
        { what: `${name}: scripts of the first load`, measured: kilobytes, aim, unit: 'kB' },
        { what: `${name}: their files`, measured: files, unit: 'files' },
        { what: `${name}: first paint on a slow phone`, measured: paintMs, aim: 1_800, unit: 'ms' },
      )
    }
    return figures
  } finally {
    await browser.close()
  }
}

/** Says what a first visit to each page loads, and when it paints. */
export const measurePages = (): Promise<Figure[]> =>
  withPlatform({ settings: { STUDIO_SIGNUP_DISABLED: '' } }, measureVisits)
