import { chromium, type Page } from 'playwright-core'
import { codeIn } from '../../e2e/support/outbox'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { sendTestContract, type TestSender } from '../../local-platform/contracts/testing/sendTestContract'
import { callPlatform } from '../../local-platform/startTestPlatform'
import type { Figure } from './figures'
import { followScripts } from './followScripts'
import { withPlatform } from './withPlatform'

const HOST = { email: 'bench@example.com', password: crypto.randomUUID() }
/** The page in view and a few on either side. */
const NEAR_THE_VIEW = 7

/**
 * Opens a link until the email code is asked for. Returns the gzipped size of the loaded scripts
 * in kilobytes.
 */
async function openGate(page: Page, link: string): Promise<number> {
  const loaded = followScripts(page)
  await page.goto(link)
  await page.getByRole('button', { name: 'Email me a code' }).waitFor()
  return (await loaded()).kilobytes
}

/** Enters the code. Returns the milliseconds until the first page of the contract is drawn. */
async function openDocument(page: Page, origin: string): Promise<number> {
  await page.getByRole('button', { name: 'Email me a code' }).click()
  await page.getByLabel('6-digit code').waitFor()
  const [newest] = (await (await fetch(`${origin}/local/outbox`)).json()) as { text: string }[]
  await page.getByLabel('6-digit code').fill(codeIn(newest?.text ?? ''))
  // People need at least this long to find the code in their mail.
  await page.waitForTimeout(3000)
  const pressedAt = performance.now()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector('[data-painted]') !== null)
  return Math.round(performance.now() - pressedAt)
}

async function measureContract(sender: TestSender, pageCount: number): Promise<Figure[]> {
  const { signers } = await sendTestContract(sender, { pageCount })
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    const kilobytes = await openGate(page, signers[0].link)
    const firstPageMs = await openDocument(page, sender.origin)
    const middle = Math.ceil(pageCount / 2)
    await page.getByLabel('Go to PDF page').selectOption({ label: String(middle) })
    await page.getByLabel(`PDF page ${middle}`, { exact: true }).locator('[data-painted]').waitFor()
    await page.waitForTimeout(1000)
    const drawn = await page.locator('canvas:not([width="0"])').count()
    const document = `a contract of ${pageCount} pages`
    return [
      { what: `${document}: scripts before the PDF engine`, measured: kilobytes, aim: 200, unit: 'kB' },
      { what: `${document}: first page shows`, measured: firstPageMs, aim: 1_500, unit: 'ms' },
      { what: `${document}: drawn in its middle`, measured: drawn, aim: NEAR_THE_VIEW, unit: 'pages' },
    ]
  } finally {
    await browser.close()
  }
}

/**
 * Measures a signer's first visit: the size of its scripts, the time until the contract shows, and
 * how many pages are drawn.
 */
export const measureSigning = (): Promise<Figure[]> =>
  withPlatform({ demoHost: HOST }, async (origin) => {
    const { token } = (await callPlatform(origin, 'POST', '/api/auth/login', { body: HOST })).body
    const sender = { origin, token }
    return [...(await measureContract(sender, 3)), ...(await measureContract(sender, 100))]
  })
