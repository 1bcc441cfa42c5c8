/*
 * Measures how far apart several pages change the second of the same timer, although their
 * devices' clocks disagree. A host without a browser adds the timer once the pages are in the
 * room. `watchTimer` then records on each page when new texts appear, and `describe` compares the
 * times of equal texts.
 */
import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform, type TestPlatform } from '../../local-platform/startTestPlatform'
import { type Figure, medianOf } from './figures'
import { enter } from './measureStage'
import { withPlatform } from './withPlatform'

const SECONDS = 10
/** Below this, people with two pages side by side see one change. */
const UNSEEN_MS = 100
/** How wrong the clock of each page's device is. */
const CLOCK_ERRORS_MS = [0, 187_300, -42_600]

/** The next texts of a page's timer, each with the machine's true time at which it appeared. */
const watchTimer = (page: Page) =>
  page
    .locator('[data-element-kind="timer"]')
    .getByRole('timer')
    .evaluate(
      (timer, count) =>
        new Promise<[string, number][]>((done) => {
          // `push` returns the new length, so the tenth change ends the wait. The time comes from
          // `performance`, because `Date.now` is shifted in these pages and would add the clock
          // errors to the result.
          const seen: [string, number][] = []
          new MutationObserver(() => {
            if (seen.push([timer.textContent, performance.timeOrigin + performance.now()]) === count)
              done(seen)
          }).observe(timer, { subtree: true, characterData: true })
        }),
      SECONDS,
    )

function describe(watched: Map<string, number>[]): Figure[] {
  // Only texts that every page has shown are compared. If 9:58 appears at 1,000, 1,030 and 1,012
  // ms, the spread is 30 ms. Without a common text the worst spread is NaN, as `Math.max` of
  // nothing would give -Infinity.
  const spreads = [...(watched[0]?.keys() ?? [])]
    .map((shown) => watched.flatMap((page) => page.get(shown) ?? []))
    .filter((times) => times.length === watched.length)
    .map((times) => Math.max(...times) - Math.min(...times))
  const what = `a timer on ${watched.length} pages, apart when its second changes`
  return [
    { what, measured: medianOf(spreads), aim: UNSEEN_MS, unit: 'ms' },
    {
      what: `${what}, at worst`,
      measured: spreads.length ? Math.max(...spreads) : NaN,
      aim: UNSEEN_MS,
      unit: 'ms',
    },
  ]
}

/** Says how closely the pages of a room agree on a running timer. */
export const measureTimer = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const call: TestPlatform['call'] = (...request) => callPlatform(origin, ...request)
    const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
    const host = await new TestPage({ origin, call }, 'Hana', { token }).enter()
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const pages: Page[] = []
      // The script runs before the page's own code, so that code never sees the true `Date.now`.
      // The braces keep `now` out of the page's global scope.
      for (const errorMs of CLOCK_ERRORS_MS)
        pages.push(
          await enter(browser, origin, `{ const now = Date.now; Date.now = () => now() + ${errorMs} }`),
        )
      const data = {
        durationSeconds: 600,
        _timerRuntime: { status: 'running', serverStartTime: Date.now() / 1000 },
      }
      // The start time is in seconds and from the true clock. Ten minutes of running time easily
      // outlast the ten changes that are watched.
      await host.ask('meeting-state:element-add', { element: { id: 'timer', type: 'timer', data } })
      // The pages must be watched at the same time; one after another, they would record different
      // seconds.
      return describe((await Promise.all(pages.map(watchTimer))).map((seen) => new Map(seen)))
    } finally {
      host.close()
      await browser.close()
    }
  })
