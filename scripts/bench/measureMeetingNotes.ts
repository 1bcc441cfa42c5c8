import { gzipSync } from 'node:zlib'
import { chromium, type Locator, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { withPlatform } from './withPlatform'

const HOST = { email: 'bench@example.com', password: 'a long bench password 1!' }

/** Counts the scripts that a page loads; each call waits for something to show and answers the kB since the last. */
function watchScripts(page: Page) {
  const bodies: Promise<Buffer>[] = []
  page.on('response', (answer) => {
    if (answer.request().resourceType() === 'script') bodies.push(answer.body())
  })
  return async (shown: Locator) => {
    await shown.first().waitFor()
    const loaded = await Promise.all(bodies.splice(0))
    return Math.round(loaded.reduce((sum, body) => sum + gzipSync(body).length, 0) / 1024)
  }
}

async function measure(origin: string): Promise<string> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    const login = await page.request.post(`${origin}/api/auth/login`, { data: HOST })
    const { token } = (await login.json()) as { token: string }
    await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
    const kilobytesUntil = watchScripts(page)
    await page.goto(`${origin}/MeetingNotes`)
    const recap = page.getByRole('button', { name: /Spring launch/ })
    const list = await kilobytesUntil(recap)
    await recap.click()
    const workspace = await kilobytesUntil(page.locator('.oxa-note'))
    await page.getByRole('tab', { name: /Diagrams/ }).click()
    const diagram = await kilobytesUntil(page.locator('.oxa-diagram svg'))
    return `Meeting notes, scripts gzipped: the page ${list} kB, then Oxa's workspace ${workspace} kB, then the first diagram ${diagram} kB`
  } finally {
    await browser.close()
  }
}

/** Says what the meeting notes page loads at first, and what only when it is needed. */
export const measureMeetingNotes = (): Promise<string> =>
  withPlatform({ seed: 'checks', demoHost: HOST }, measure)
