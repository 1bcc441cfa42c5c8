/*
 * Measures the recordings section with a large library and one very long transcript. The records
 * are written straight into the platform's storage before a browser opens, then one signed-in page
 * goes through the library, playback and search in turn. The library is judged by the time until
 * it shows, the transcript by the longest task that blocks the page meanwhile. Playback is
 * simulated by moving the video's reported position.
 */
import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Records } from '../../local-platform/ground/storage/records'
import { RECORDING_WORDS, RECORDINGS } from '../../local-platform/workspace/recordings/recordingRecords'
import { SAMPLE_LINES } from '../../local-platform/workspace/recordings/seed/sampleMeeting'
import type { Figure } from './figures'
import { withPlatform } from './withPlatform'

const LIBRARY_SIZE = 1000
const LINES = 3600
const LINE_MS = 3_000
const POINTING_MS = 300
const HOST = { email: 'bench@example.com', password: 'a long bench password 1!' }

/** Fills the library with copies of a seeded recording, and gives that one three hours of talk. */
function fill(records: Records): string {
  const recordings = records.of(RECORDINGS)
  // Found before the copies are made, so that the copies and the long transcript come from the
  // same seeded recording.
  const sample = recordings.need(recordings.find({ status: 'completed' })?.id ?? '')
  records.transaction(() => {
    // Counts from what the seed holds up to 1000 in total. The library's 50 pages, which
    // openLibrary waits for, depend on this number at 20 to a page.
    for (let n = recordings.count(); n < LIBRARY_SIZE; n++)
      recordings.create({
        ...sample,
        name: `Meeting ${n}`,
        sessionGroupId: `group ${n}`,
        shareToken: undefined,
      })
  })
  const segments = Array.from({ length: LINES / SAMPLE_LINES.length }, () => SAMPLE_LINES)
    .flat()
    .map((line, n) => ({ ...line, startMs: n * LINE_MS, endMs: (n + 1) * LINE_MS }))
  const words = records.of(RECORDING_WORDS)
  words.update(words.find({ recordingId: sample.id })?.id ?? '', { segments })
  return sample.id
}

async function openLibrary(page: Page, origin: string): Promise<number> {
  await page.goto(`${origin}/Dashboard?tab=rooms`, { waitUntil: 'networkidle' })
  const item = page
    .locator('a, button')
    .filter({ hasText: /^Recordings$/ })
    .first()
  // People point at an item before they click, which already loads the section's script.
  await item.hover()
  await page.waitForTimeout(POINTING_MS)
  // Measured in the page, because Playwright only checks every half second.
  return item.evaluate(async (tab: HTMLElement) => {
    // The clock starts in the page right before the click, so the time that Playwright takes to
    // pass on commands isn't included.
    const began = performance.now()
    tab.click()
    while (!document.body.textContent.includes('Page 1 of 50')) {
      if (performance.now() - began > 30_000) throw new Error('The library did not open.')
      await new Promise(requestAnimationFrame)
    }
    // Waits one more frame, so that the frame with the list has been drawn before the time is
    // taken.
    await new Promise(requestAnimationFrame)
    return Math.round(performance.now() - began)
  })
}

/**
 * The page's longest task during the work. Browsers only report tasks over 50 ms, so 0 means that
 * there was none.
 */
async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  // The list stays in the page and keeps growing there; the handle lets the result be read after
  // the work. Each call has its own observer, which reports tasks from then on, so playback
  // doesn't count towards the search.
  const lengths = await page.evaluateHandle(() => {
    const seen: number[] = []
    new PerformanceObserver((tasks) =>
      seen.push(...tasks.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' })
    return seen
  })
  await work()
  // The browser delivers its reports with a delay, so the last tasks need a moment to arrive.
  await page.waitForTimeout(200)
  return Math.max(0, ...(await lengths.jsonValue()))
}

/** The sample video lasts a minute, so its element is made to report the positions of a long one. */
const playThreeHours = (page: Page) =>
  page.locator('video').evaluate(async (video: HTMLVideoElement) => {
    for (let step = 0; step < 60; step++) {
      // Visits ten places 1,150 s apart, with six positions 3 s apart at each, which is one line
      // per step. Step 13 gives 2 × 1,150 + 3 = 2,303 s, and the last step gives 10,365 s, still
      // within the three hours.
      const value = Math.floor(step / 6) * 1_150 + (step % 6) * 3
      // Hides the element's own position behind a fixed value. It must stay configurable, or the
      // next step could not replace it.
      Object.defineProperty(video, 'currentTime', { value, configurable: true })
      video.dispatchEvent(new Event('timeupdate'))
      await new Promise((resolve) => setTimeout(resolve, 60))
    }
    // Makes sure that the current line is marked and fully within the window's height; otherwise a
    // transcript that stood still would pass as a fast one.
    const line = document.querySelector('[role=region] [aria-current]')?.getBoundingClientRect()
    if (!line || line.top < 0 || line.bottom > innerHeight) throw new Error('The transcript did not follow.')
  })

async function measure(origin: string, { records }: { records: Records }): Promise<Figure[]> {
  const longId = fill(records)
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    const login = await page.request.post(`${origin}/api/auth/login`, { data: HOST })
    const { token } = (await login.json()) as { token: string }
    await page.addInitScript((value) => localStorage.setItem('halvo.session.token', value), token)
    const libraryMs = await openLibrary(page, origin)

    await page.goto(`${origin}/Dashboard/recordings/${longId}`)
    const search = page.getByPlaceholder('Search transcript...')
    // Puts the focus in the search field, where the typed keys have to go later.
    await search.click()
    const following = await longestTask(page, () => playThreeHours(page))
    const searching = await longestTask(page, async () => {
      await page.keyboard.type('pricing page', { delay: 80 })
      for (let left = 'pricing page'.length; left > 0; left--)
        await page.keyboard.press('Backspace', { delay: 80 })
    })
    return [
      { what: `a library of ${LIBRARY_SIZE} recordings opens`, measured: libraryMs, aim: 500, unit: 'ms' },
      { what: 'three hours of transcript follow: longest task', measured: following, aim: 50, unit: 'ms' },
      { what: 'three hours are searched: longest task', measured: searching, aim: 50, unit: 'ms' },
    ]
  } finally {
    await browser.close()
  }
}

/** Says how a large library opens, and how a long transcript keeps up. */
export const measureRecordings = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: HOST }, measure)
