/*
 * Times how long a poll that the host starts takes to appear on the guests' pages. The host is a
 * scripted client without a browser, while the guests are real browser pages. For each press the
 * pages first begin to watch for a new answer text, then the host sends the poll, and the slowest
 * page gives the time. The first press is reported apart from the later ones.
 */
import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform, type TestPlatform } from '../../local-platform/startTestPlatform'
import { type Figure, medianOf } from './figures'
import { enter } from './measureStage'
import { withPlatform } from './withPlatform'

const GUESTS = 2
const PRESSES = 8

/** Starts to watch for the words on a page's stage; `seen` gives the machine's time of the frame that has them. */
async function watchFor(page: Page, words: string) {
  // The promise is wrapped in an object because evaluateHandle would otherwise wait for it, and
  // the caller could not send the poll until the words had appeared.
  const watch = await page.locator('[data-element-layer]').evaluateHandle(
    (layer, wanted) => ({
      seen: new Promise<number>((done) => {
        const observer = new MutationObserver(() => {
          if (!layer.textContent.includes(wanted)) return
          observer.disconnect()
          requestAnimationFrame(() => done(Date.now()))
        })
        observer.observe(layer, { subtree: true, childList: true, characterData: true })
      }),
    }),
    words,
  )
  // Evaluating on the handle waits for the promise inside the page and brings its time back.
  return () => watch.evaluate(({ seen }) => seen)
}

/** How long a poll takes from the host's request to the last of the pages. */
async function timePress(host: TestPage, pages: readonly Page[], number: number): Promise<number> {
  // Each press has its own answer text, so cards from earlier presses can't end the watch.
  const option = `Answer${number}`
  // All watches must be in place before the host asks, or a fast page could show the card
  // unnoticed.
  const watches = await Promise.all(pages.map((page) => watchFor(page, option)))
  const design = { v: 2, preset: 'studio', motion: 'lively', zone: 'right', startedAt: Date.now() }
  const data = { question: 'What next?', options: [{ text: option }, { text: 'Other' }], design }
  await host.ask('meeting-state:element-add', { element: { id: `poll-${number}`, type: 'poll', data } })
  // The start and the sightings both come from the machine's clock. Pages that show the card 120
  // and 150 ms after the start give 150.
  return Math.max(...(await Promise.all(watches.map((seen) => seen())))) - design.startedAt
}

/** Says how soon a card that the host puts on stage is on everybody's page. */
export const measurePress = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const call: TestPlatform['call'] = (...request) => callPlatform(origin, ...request)
    const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
    const host = await new TestPage({ origin, call }, 'Hana', { token }).enter()
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const pages: Page[] = []
      while (pages.length < GUESTS) pages.push(await enter(browser, origin))
      // Lets the pages finish loading, so that this traffic doesn't slow the first press.
      await Promise.all(pages.map((page) => page.waitForLoadState('networkidle')))
      const times: number[] = []
      while (times.length < PRESSES) times.push(await timePress(host, pages, times.length))
      // Of eight presses, the first stands alone and the other seven give the median, so the cost
      // of loading the card's code doesn't blur the usual time.
      const [first = NaN, ...later] = times
      const what = `the host's press to the card on ${GUESTS} other pages`
      return [
        { what, measured: medianOf(later), aim: 200, unit: 'ms' },
        { what: `${what}, with its code`, measured: first, aim: 200, unit: 'ms' },
      ]
    } finally {
      host.close()
      await browser.close()
    }
  })
