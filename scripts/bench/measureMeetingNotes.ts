/*
 * Signs in over the API, opens the meeting notes page in a browser and takes the weight of the
 * scripts at three moments: once the list shows, once a recap is open and once a diagram is drawn.
 * One page, one session token and one script follower serve all three steps, so the order of the
 * clicks decides which code counts towards which figure. Only the first load has an aim; the later
 * two are reported without one.
 */
import { chromium, type Locator } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { followScripts } from './followScripts'
import { withPlatform } from './withPlatform'

const HOST = { email: 'bench@example.com', password: 'a long bench password 1!' }

async function measure(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage()
    const login = await page.request.post(`${origin}/api/auth/login`, { data: HOST })
    const { token } = (await login.json()) as { token: string }
    // An init script runs before the page's own scripts on each navigation, so the app already
    // finds the token when it starts.
    await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
    const loaded = followScripts(page)
    // Waits until the element is visible before it takes the weight, so code that is needed to
    // draw it has been requested by then.
    const kilobytesUntil = async (shown: Locator) => {
      await shown.first().waitFor()
      return (await loaded()).kilobytes
    }
    await page.goto(`${origin}/MeetingNotes`)
    const recap = page.getByRole('button', { name: /Spring launch/ })
    const list = await kilobytesUntil(recap)
    await recap.click()
    const workspace = await kilobytesUntil(page.locator('.oxa-note'))
    await page.getByRole('tab', { name: /Diagrams/ }).click()
    const diagram = await kilobytesUntil(page.locator('.oxa-diagram svg'))
    return [
      { what: 'meeting notes: scripts of the first load', measured: list, aim: 250, unit: 'kB' },
      { what: "meeting notes: then Oxa's workspace", measured: workspace, unit: 'kB' },
      { what: 'meeting notes: then the first diagram', measured: diagram, unit: 'kB' },
    ]
  } finally {
    await browser.close()
  }
}

/** Measures what the meeting notes page loads at first, and what only when it is needed. */
export const measureMeetingNotes = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: HOST }, measure)
