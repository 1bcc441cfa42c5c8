/*
 * Measures how busy the main thread of a guest's page is while a full gallery is shown and the
 * loudest speaker changes. The crowd lives in a second browser, so its work stays out of the
 * trace. The stage is filled and left to settle first; then `traceTasks` records while the
 * speakers take turns, and its list of tasks yields both figures. `enter` and `traceTasks` also
 * serve other benches, which pass in their own page or action.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { Crowd } from '../../e2e/support/crowd/Crowd'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { callPlatform } from '../../local-platform/startTestPlatform'
import type { Figure } from './figures'
import { withPlatform } from './withPlatform'

const TILES = 25
const SPEAKERS = [0, 1, 2]
const TURN_MS = 2_000
/**
 * Six turns of two seconds trace at least 12 seconds, in which each of the three speakers is the
 * loudest twice.
 */
const TURNS = 6

const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

/** A guest's page in the room "demo". `firstScript` runs before the page's own. */
export async function enter(browser: Browser, origin: string, firstScript?: string): Promise<Page> {
  const page = await browser.newPage({
    viewport: { width: 1440, height: 900 },
    permissions: ['camera', 'microphone'],
  })
  if (firstScript) await page.addInitScript(firstScript)
  await page.goto(`${origin}/demo`)
  await page.getByLabel('Your name', { exact: true }).fill('Gus')
  await page.getByRole('button', { name: 'Join', exact: true }).click()
  await page.locator('[data-studio-inside]').waitFor()
  return page
}

/**
 * Counts the videos in tiles that don't show the fallback. The number must match exactly, so one
 * tile without its picture keeps this waiting, for 90 seconds at most.
 */
const awaitPictures = (page: Page) =>
  page.waitForFunction(
    (count) =>
      document.querySelectorAll('[data-tile-root]:not(:has([data-tile-identity-fallback])) video').length ===
      count,
    TILES,
    { polling: 250, timeout: 90_000 },
  )

interface TaskEvent {
  name: string
  pid: number
  tid: number
  ts: number
  /** The processor time of the thread, in microseconds. It isn't longer on a busy machine. */
  tdur?: number
}

/** The processor time of each task of the page's main thread while `during` runs, in milliseconds and in their order. */
export async function traceTasks(
  browser: Browser,
  page: Page,
  during: () => Promise<void>,
): Promise<number[]> {
  await browser.startTracing(page, {
    categories: ['disabled-by-default-devtools.timeline', 'devtools.timeline'],
  })
  // Leaves a mark in the trace from the page's main thread. Its process and thread ids tell this
  // thread's tasks from those of other threads; without the mark the list would be empty.
  await page.evaluate(() => console.timeStamp('main thread'))
  await during()
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TaskEvent[] }
  const main = traceEvents.find(({ name }) => name === 'TimeStamp')
  // The tasks are put in order by their start. A `tdur` of 12,500 becomes 12.5 ms, and a task
  // without one counts as 0.
  return traceEvents
    .filter(({ name, pid, tid }) => name === 'RunTask' && pid === main?.pid && tid === main.tid)
    .toSorted((one, other) => one.ts - other.ts)
    .map(({ tdur = 0 }) => tdur / 1000)
}

async function measureFullStage(origin: string, browser: Browser, crowdBrowser: Browser): Promise<Figure[]> {
  const crowd = await Crowd.gather(await crowdBrowser.newPage({ permissions: ['camera'] }), origin)
  const login = await callPlatform(origin, 'POST', '/api/auth/login', { body: HOST })
  await crowd.seatHost(login.body.token)
  const page = await enter(browser, origin)
  await crowd.growTo(TILES - 2)
  for (const speaker of SPEAKERS) await crowd.speak(speaker)
  await awaitPictures(page)
  // Six seconds for the work of joining to die down, so that it doesn't count as work of the
  // running stage.
  await pause(3 * TURN_MS)
  const startedAt = performance.now()
  let seconds = 0
  const tasks = await traceTasks(browser, page, async () => {
    // All three are heard, and each is the loudest in turn.
    for (let turn = 0; turn < TURNS; turn += 1) {
      // In turn 4 the loudest is speaker 4 % 3 = 1, at 0.7, while the others stay at 0.15.
      for (const speaker of SPEAKERS)
        await crowd.speak(speaker, speaker === turn % SPEAKERS.length ? 0.7 : 0.15)
      await pause(TURN_MS)
    }
    // Read inside the traced action, so that stopping and parsing the trace doesn't lengthen the
    // span.
    seconds = (performance.now() - startedAt) / 1000
  })
  // Tasks of 1,200 ms in 12 seconds give 100 ms a second.
  const perSecond = Math.round(tasks.reduce((total, ms) => total + ms, 0) / seconds)
  const longest = Math.round(Math.max(...tasks))
  return [
    {
      what: `${TILES} tiles, three speaking: main thread`,
      measured: perSecond,
      aim: 100,
      unit: 'ms a second',
    },
    { what: `${TILES} tiles, three speaking: longest task`, measured: longest, aim: 50, unit: 'ms' },
  ]
}

/** Measures the work of a page that shows a full gallery. */
export const measureStage = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const launch = () => chromium.launch(launchOptionsFor('light'))
    const [browser, crowdBrowser] = await Promise.all([launch(), launch()])
    try {
      return await measureFullStage(origin, browser, crowdBrowser)
    } finally {
      await Promise.all([browser.close(), crowdBrowser.close()])
    }
  })
