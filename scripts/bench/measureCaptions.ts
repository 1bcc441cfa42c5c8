import { chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform } from '../../local-platform/startTestPlatform'
import { type Figure, medianOf } from './figures'
import { enter } from './measureStage'
import { withPlatform } from './withPlatform'

const TRIES = 9
/** A heap is never quite the same twice. */
const FLAT_MB = 1
/** At 150 words a minute. */
const SENTENCES_AN_HOUR = 900
const WORDS = 'and this is what people say for an hour'

async function turnCaptionsOn(page: Page) {
  await page.getByRole('button', { name: 'Captions', exact: true }).click()
  const started = page.waitForResponse(/stt\/ensure-auto/)
  await page.getByRole('switch', { name: 'Turn live captions on' }).click()
  await started
  await page.keyboard.press('Escape')
}

/** Runs in a page. Returns the time of the first frame that shows these words. */
async function timeOfWords(words: string) {
  while (!document.querySelector('[aria-label="Live captions"]')?.textContent.includes(words))
    await new Promise(requestAnimationFrame)
  return Date.now()
}

/** The time from sending a word until the last page shows it. */
async function measureDelay(speaker: TestPage, pages: Page[]): Promise<number> {
  const delays: number[] = []
  for (let number = 0; number < TRIES; number++) {
    const text = `word${number}`
    const seen = Promise.all(pages.map((page) => page.evaluate(timeOfWords, text)))
    const sentAt = Date.now()
    speaker.tell('speech:recognized', { sentence: text, text, isFinal: true })
    delays.push(Math.max(...(await seen)) - sentAt)
  }
  return medianOf(delays)
}

/**
 * Sends an hour's sentences word by word, as fast as the page accepts them. Returns the page's heap
 * in MB afterwards.
 */
async function heapAfterAnHour(speaker: TestPage, page: Page, hour: number): Promise<number> {
  for (let number = 0; number < SENTENCES_AN_HOUR; number++) {
    const text = `${hour}-${number} ${WORDS}`
    const body = { room: speaker.room, speaker: speaker.name, text, everyMs: 0 }
    await speaker.platform.call('POST', '/local/say', { body })
    if (number % 50 === 49) await page.getByText(text).waitFor()
  }
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('HeapProfiler.collectGarbage')
  return (await devtools.send('Runtime.getHeapUsage')).usedSize / 1e6
}

export const measureCaptions = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: { password: HOST.password } }, async (origin) => {
    const call = callPlatform.bind(null, origin)
    const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
    const speaker = await new TestPage({ origin, call }, 'Hana', { token }).enter()
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const [reader, other] = [await enter(browser, origin), await enter(browser, origin)]
      for (const page of [reader, other]) await turnCaptionsOn(page)
      const delay = await measureDelay(speaker, [reader, other])
      await other.close()
      // Compared with the first hour, because what that hour loads stays in memory.
      const [first, second] = [
        await heapAfterAnHour(speaker, reader, 1),
        await heapAfterAnHour(speaker, reader, 2),
      ]
      return [
        { what: 'a spoken word is on every page', measured: delay, aim: 300, unit: 'ms' },
        { what: 'memory after an hour of captions', measured: first, unit: 'MB' },
        { what: "what a second hour's captions add", measured: second - first, aim: FLAT_MB, unit: 'MB' },
      ]
    } finally {
      await browser.close()
      speaker.close()
    }
  })
