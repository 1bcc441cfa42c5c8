import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform, type TestPlatform } from '../../local-platform/startTestPlatform'
import { enter } from './measureStage'
import { withPlatform } from './withPlatform'

const SECONDS = 10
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
          const seen: [string, number][] = []
          new MutationObserver(() => {
            if (seen.push([timer.textContent, performance.timeOrigin + performance.now()]) === count)
              done(seen)
          }).observe(timer, { subtree: true, characterData: true })
        }),
      SECONDS,
    )

function describe(watched: Map<string, number>[]): string {
  const spreads = [...(watched[0]?.keys() ?? [])]
    .map((shown) => watched.flatMap((page) => page.get(shown) ?? []))
    .filter((times) => times.length === watched.length)
    .map((times) => Math.round(Math.max(...times) - Math.min(...times)))
    .toSorted((one, other) => one - other)
  if (spreads.length === 0) return 'Timer: the pages never showed the same second'
  return `Timer: on ${watched.length} pages whose clocks are minutes apart, a second changes within ${spreads[spreads.length >> 1]} ms (at worst ${spreads.at(-1)} ms)`
}

/** Says how closely the pages of a room agree on a running timer. */
export const measureTimer = (): Promise<string> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const call: TestPlatform['call'] = (...request) => callPlatform(origin, ...request)
    const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
    const host = await new TestPage({ origin, call }, 'Hana', { token }).enter()
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const pages: Page[] = []
      for (const errorMs of CLOCK_ERRORS_MS)
        pages.push(
          await enter(browser, origin, `{ const now = Date.now; Date.now = () => now() + ${errorMs} }`),
        )
      const data = {
        durationSeconds: 600,
        _timerRuntime: { status: 'running', serverStartTime: Date.now() / 1000 },
      }
      await host.ask('meeting-state:element-add', { element: { id: 'timer', type: 'timer', data } })
      return describe((await Promise.all(pages.map(watchTimer))).map((seen) => new Map(seen)))
    } finally {
      host.close()
      await browser.close()
    }
  })
