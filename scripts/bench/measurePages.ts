import { gzipSync } from 'node:zlib'
import { chromium, type Browser } from 'playwright-core'
import { needChromium } from '../findChromium'
import { withPlatform } from './withPlatform'

/** The shell should load 150 kB or less and paint within 1.8 s. */
const PAGES = ['/Login', '/SignUp', '/demo']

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
  const sizes: Promise<number>[] = []
  page.on('response', (answer) => {
    if (answer.request().resourceType() !== 'script' || !answer.ok()) return
    sizes.push(
      answer.body().then(
        (body) => gzipSync(body).length,
        () => 0,
      ),
    )
  })
  await page.goto(address, { waitUntil: 'load' })
  await page.waitForTimeout(500)
  const total = (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
  await context.close()
  return Math.round(total / 1024)
}

export async function measureFirstPaint(browser: Browser, address: string) {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, isMobile: true })
  const page = await context.newPage()
  const tools = await context.newCDPSession(page)
  await tools.send('Network.emulateNetworkConditions', { offline: false, ...SLOW_PHONE })
  await tools.send('Emulation.setCPUThrottlingRate', { rate: SLOW_PHONE_CPU })
  await page.goto(address, { waitUntil: 'load' })
  const paint = await page.waitForFunction(() => performance.getEntriesByName('first-contentful-paint')[0])
  const paintMs = await paint.evaluate((entry) => entry?.startTime ?? 0)
  await context.close()
  return Math.round(paintMs)
}

async function measureVisits(origin: string): Promise<string> {
  const browser = await chromium.launch({ executablePath: needChromium() })
  try {
    const lines = ['First visit: scripts gzipped, first paint on a slow phone']
    for (const page of PAGES) {
      const kilobytes = String(await measureScripts(browser, origin + page))
      const paintMs = String(await measureFirstPaint(browser, origin + page))
      lines.push(`  ${page.padEnd(12)} ${kilobytes.padStart(5)} kB   ${paintMs.padStart(5)} ms`)
    }
    return lines.join('\n')
  } finally {
    await browser.close()
  }
}

/** Says what a first visit to each page loads, and when it paints. */
export const measurePages = (): Promise<string> => withPlatform({}, measureVisits)
