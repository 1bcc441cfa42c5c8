/*
 * Weighs the scripts that sections of the console add to its home page, and times an import of
 * members. `loadScripts` opens a signed-in page of its own for each measurement, so the addresses
 * that the home page loaded can be taken away from those of a section. Both parts share one
 * platform and one browser and run in turn: the sections come first, while the import has not yet
 * added its members.
 */
import { gzipSync } from 'node:zlib'
import { type Browser, chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { holdBackSpareScripts, openHome, PASSWORD, signIn } from './measureConsole'
import { withPlatform } from './withPlatform'

interface Section {
  tab: string
  /** Shows when the section is whole. */
  text: string
  /** Who opens it, unless the demo host does. */
  email?: string
}

const SECTIONS: readonly Section[] = [
  { tab: 'settings', text: 'Text-message codes' },
  { tab: 'account', text: 'Danger Zone' },
  { tab: 'team-users', text: 'Ada Admin' },
  { tab: 'analytics', text: 'Conversion funnel' },
  { tab: 'integrations', text: 'Google Calendar' },
  { tab: 'support', text: 'Your tickets' },
  { tab: 'handoff-logs', text: 'No specialist requests yet.', email: 'klara@example.com' },
]
/** For the cards that load by themselves. */
const SETTLE_MS = 1_000
/**
 * Scripts that the frame loads late are counted for the home page, because every section has them.
 */
const FRAME_SETTLES_MS = 5_000
const MEMBER_COUNT = 2_000

/** The scripts that somebody's page loads while it is being opened: their gzipped sizes by address. */
async function loadScripts(
  browser: Browser,
  origin: string,
  open: (page: Page) => Promise<void>,
  email?: string,
) {
  const page = await browser.newPage()
  await signIn(page, origin, email)
  // Listening starts after the sign-in, so the scripts of that step don't count by themselves. The
  // map holds promises because a body arrives later than its response. An address that answers
  // twice keeps one entry, and a body that can't be read weighs 0.
  const sizes = new Map<string, Promise<number>>()
  page.on('response', (answer) => {
    if (answer.request().resourceType() === 'script')
      sizes.set(
        answer.url(),
        answer.body().then(
          (body) => gzipSync(body).length,
          () => 0,
        ),
      )
  })
  await holdBackSpareScripts(page)
  await open(page)
  // The spread takes the scripts that have answered by now; later ones are left out. Their bodies
  // must be read before the page closes.
  const loaded = await Promise.all([...sizes].map(async ([address, size]) => [address, await size] as const))
  await page.close()
  return new Map(loaded)
}

/** The size of what each section loads in addition to the console's home page. */
async function measureSections(browser: Browser, origin: string): Promise<Figure[]> {
  const ofHome = await loadScripts(browser, origin, async (page) => {
    await openHome(page, origin)
    await page.waitForTimeout(FRAME_SETTLES_MS)
  })
  const figures: Figure[] = []
  for (const { tab, text, email } of SECTIONS) {
    const open = async (page: Page) => {
      // This waits only until the navigation is committed. The section's text then tells when
      // there is something to measure.
      await page.goto(`${origin}/Dashboard?tab=${tab}`, { waitUntil: 'commit' })
      await page.getByText(text).first().waitFor()
      await page.waitForTimeout(SETTLE_MS)
    }
    // If the home page loaded a.js, and the section loads a.js and c.js, only c.js counts: its
    // 30,720 gzipped bytes become 30 kB.
    const added = [...(await loadScripts(browser, origin, open, email))].filter(
      ([address]) => !ofHome.has(address),
    )
    figures.push({
      what: `section "${tab}": scripts beyond the home page`,
      measured: Math.round(added.reduce((sum, [, size]) => sum + size, 0) / 1024),
      aim: 60,
      unit: 'kB',
    })
  }
  return figures
}

async function measureImport(browser: Browser, origin: string): Promise<Figure[]> {
  const page = await browser.newPage()
  await signIn(page, origin)
  await page.goto(`${origin}/Members`)
  await page.getByRole('button', { name: 'Import CSV' }).click()
  // The addresses run from member0 to member1999, so no two rows share one. The header line is not
  // part of the count awaited below.
  const rows = Array.from(
    { length: MEMBER_COUNT },
    (_, index) => `Member ${index},member${index}@example.com`,
  )
  const buffer = Buffer.from(['Name,Email', ...rows].join('\n'))
  // Handing over the file belongs to the first span. The second starts where the first ends, so it
  // includes the reload.
  const startMs = performance.now()
  await page.locator('input[type=file]').setInputFiles({ name: 'members.csv', mimeType: 'text/csv', buffer })
  await page.getByText(`${MEMBER_COUNT} of ${MEMBER_COUNT}`).waitFor({ timeout: 120_000 })
  const importedMs = performance.now()
  await page.reload()
  await page.getByText(/^Page 1 of \d+$/).waitFor()
  const listedMs = performance.now()
  return [
    {
      what: `${MEMBER_COUNT} members are imported`,
      measured: (importedMs - startMs) / 1000,
      aim: 10,
      unit: 's',
    },
    { what: 'and listed by pages', measured: (listedMs - importedMs) / 1000, unit: 's' },
  ]
}

export const measureSettings = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: { password: PASSWORD } }, async (origin) => {
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      return [...(await measureSections(browser, origin)), ...(await measureImport(browser, origin))]
    } finally {
      await browser.close()
    }
  })
