import { chromium } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { weighFiles } from './followScripts'
import { withPlatform } from './withPlatform'

const MOBILE_NETWORK = { latency: 150, downloadThroughput: 200_000, uploadThroughput: 100_000 }

/** Runs in the page: notes the moment at which the prejoin screen is drawn. */
function markPrejoin() {
  const observer = new MutationObserver(() => {
    if (!document.querySelector('.prejoin')) return
    performance.mark('prejoin')
    observer.disconnect()
  })
  observer.observe(document, { childList: true, subtree: true })
}

/**
 * Runs in the page. Lists the scripts that it had to wait for, without those that were loaded ahead
 * for the room.
 */
function listScriptsBeforePrejoin(): string[] {
  const shownAt = performance.getEntriesByName('prejoin')[0]?.startTime ?? 0
  const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
  return loaded
    .filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd <= shownAt)
    .map(({ name }) => name)
}

async function measure(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    // Slows the network down. Otherwise scripts that load ahead would arrive before the screen is
    // drawn, and would be counted.
    const tools = await page.context().newCDPSession(page)
    await tools.send('Network.emulateNetworkConditions', { offline: false, ...MOBILE_NETWORK })
    await page.addInitScript(markPrejoin)
    await page.goto(`${origin}/demo`)
    await page.getByLabel('Your name').waitFor()
    const scripts = new Set(await page.evaluate(listScriptsBeforePrejoin))
    return [
      {
        what: 'room link to prejoin screen: scripts',
        measured: await weighFiles(scripts),
        aim: 250,
        unit: 'kB',
      },
      { what: 'room link to prejoin screen: their files', measured: scripts.size, unit: 'files' },
    ]
  } finally {
    await browser.close()
  }
}

/** Measures what a guest loads before they see the prejoin screen. */
export const measurePrejoin = (): Promise<Figure[]> => withPlatform({}, measure)
