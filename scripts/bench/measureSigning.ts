import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright-core'
import { codeIn } from '../../e2e/support/outbox'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { sendTestContract, type TestSender } from '../../local-platform/contracts/testing/sendTestContract'
import { callPlatform } from '../../local-platform/startTestPlatform'
import { withPlatform } from './withPlatform'

const HOST = { email: 'bench@example.com', password: crypto.randomUUID() }

/** Opens a link as far as the code gate, and answers the kilobytes of script that this took, gzipped. */
async function openGate(page: Page, link: string): Promise<number> {
  const sizes: Promise<number>[] = []
  page.on('response', (answer) => {
    const isScript = answer.request().resourceType() === 'script' && answer.ok()
    if (isScript)
      sizes.push(
        answer.body().then(
          (body) => gzipSync(body).length,
          () => 0,
        ),
      )
  })
  await page.goto(link)
  await page.getByRole('button', { name: 'Email me a code' }).waitFor()
  return Math.round((await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1024)
}

/** Passes the code, and answers the milliseconds from that press to the first drawn page. */
async function openDocument(page: Page, origin: string): Promise<number> {
  await page.getByRole('button', { name: 'Email me a code' }).click()
  await page.getByLabel('6-digit code').waitFor()
  const [newest] = (await (await fetch(`${origin}/local/outbox`)).json()) as { text: string }[]
  await page.getByLabel('6-digit code').fill(codeIn(newest?.text ?? ''))
  // Nobody fetches a code from their inbox faster.
  await page.waitForTimeout(3000)
  const pressedAt = performance.now()
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.querySelector('[data-painted]') !== null)
  return Math.round(performance.now() - pressedAt)
}

async function measureContract(sender: TestSender, pageCount: number): Promise<string> {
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
    return `  ${String(pageCount).padStart(3)} pages: ${kilobytes} kB before the PDF engine, first page after ${firstPageMs} ms, ${drawn} pages drawn in the middle`
  } finally {
    await browser.close()
  }
}

/** Says what a signer's first visit loads, how soon the contract shows, and how many pages hold pixels. */
export const measureSigning = (): Promise<string> =>
  withPlatform({ demoHost: HOST }, async (origin) => {
    const { token } = (await callPlatform(origin, 'POST', '/api/auth/login', { body: HOST })).body
    const sender = { origin, token }
    const lines = [await measureContract(sender, 3), await measureContract(sender, 100)]
    return ['Signing page (aims: 200 kB, 1,500 ms, only pages near the view)', ...lines].join('\n')
  })
