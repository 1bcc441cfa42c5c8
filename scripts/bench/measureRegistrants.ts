/*
 * Creates a webinar over the API, imports a long list of registrants and times how long the
 * dashboard takes to show it after a click. The webinar must exist before the import, and the
 * import must be over before the page opens. The same token serves the API requests as a header
 * and the page through local storage.
 */
import { chromium } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { withPlatform } from './withPlatform'

const PEOPLE = 1000
const HOST = { email: 'bench@example.com', password: 'a long bench password 1!' }

async function measure(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    const login = await page.request.post(`${origin}/api/auth/login`, { data: HOST })
    const { token } = (await login.json()) as { token: string }
    const post = (path: string, data: object) =>
      page.request.post(`${origin}/api${path}`, { data, headers: { Authorization: `Bearer ${token}` } })
    const webinar = await post('/entities/scheduled-meeting', {
      title: 'Launch',
      status: 'scheduled',
      session_type: 'webinar',
      scheduled_start: new Date(Date.now() + 7 * 86_400_000).toISOString(),
      require_registration: true,
      capacity_limit: PEOPLE,
    })
    const { id } = (await webinar.json()) as { id: string }
    // The addresses run from guest0 to guest999, so no two rows share one.
    const rows = Array.from({ length: PEOPLE }, (_, n) => ({
      firstName: 'Guest',
      email: `guest${n}@example.com`,
    }))
    await post(`/rooms/webinars/${id}/registrants/import`, { rows })

    await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
    await page.goto(`${origin}/Dashboard?tab=schedule&manage=${id}`)
    const section = page.getByRole('button', { name: 'Registrants', exact: true })
    // The dashboard has to be on screen before the clock starts, or its own loading would count as
    // part of opening the list.
    await page.getByText('Webinar Snapshot', { exact: false }).first().waitFor()
    // Measured in the page, because Playwright only checks every half second.
    const ms = await section.evaluate(async (button: HTMLElement) => {
      const began = performance.now()
      button.click()
      // Looks once per frame. The text appears when 1000 people are split into pages of 50, so it
      // has to change along with PEOPLE.
      while (!document.body.textContent.includes('Page 1 of 20')) {
        if (performance.now() - began > 30_000) throw new Error('The list did not open.')
        await new Promise(requestAnimationFrame)
      }
      // One more frame lets the browser draw the list before the time is taken.
      await new Promise(requestAnimationFrame)
      return Math.round(performance.now() - began)
    })
    return [{ what: `a list of ${PEOPLE} registrants opens`, measured: ms, aim: 1_000, unit: 'ms' }]
  } finally {
    await browser.close()
  }
}

/** Says how soon a long list of registrants opens. */
export const measureRegistrants = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: HOST }, measure)
