/*
 * Measures how far apart three browser pages are when a host seeks a shared video or turns a
 * slide. The host is a `TestPage` that sends the changes, while code inside each browser page
 * notes the moment they show. Those moments are on the machine's clock, so values from different
 * pages, and from this process, can be compared. The video is measured and removed before the deck
 * is added.
 */
import { chromium, type Page } from 'playwright-core'
import { makePdf, makeVideo, storeFile } from '../../e2e/support/mediaFiles'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { HOST } from '../../e2e/support/platform'
import { TestPage } from '../../local-platform/live/TestPage'
import { callPlatform, type TestPlatform } from '../../local-platform/startTestPlatform'
import { wait } from '../../src/lib/async/wait'
import { type Figure, medianOf } from './figures'
import { enter } from './measureStage'
import { withPlatform } from './withPlatform'

const PAGE_COUNT = 3
/**
 * Jumps both forward and back, and neighbors lie more than 5 s apart, so the old position can't
 * pass for the new one in `videoStartAfter`.
 */
const SEEKS = [40, 12, 75, 30, 55]
const TURNS = 12
const SLIDE_STAYS_MS = 1000

const describe = (what: string, times: readonly number[], aim: number): Figure[] => [
  { what, measured: medianOf(times), aim, unit: 'ms' },
  { what: `${what}, at worst`, measured: Math.max(...times), aim, unit: 'ms' },
]

/**
 * When a page's video would have started, by the machine's clock. Pages that are in sync have the
 * same value.
 */
const videoStartAfter = (page: Page, seconds: number) =>
  page.locator('[data-stage-video] video').evaluate(
    (video: HTMLVideoElement, from) =>
      new Promise<number>((done) => {
        // Passed whole as the listener's options, which read its `signal`; aborting it removes the
        // listener.
        const watch = new AbortController()
        video.addEventListener(
          'timeupdate',
          () => {
            // Skips events from before the seek has landed. After a jump from 40 to 12, a position
            // counts between 12.2 and 17 s.
            if (video.seeking || video.currentTime < from + 0.2 || video.currentTime > from + 5) return
            watch.abort()
            // A page that is at 40.5 s when the clock reads 100,000 ms gives 59,500; one that lags
            // by 0.2 s gives 59,700.
            done(performance.timeOrigin + performance.now() - video.currentTime * 1000)
          },
          watch,
        )
      }),
    seconds,
  )

async function measureSeeks(host: TestPage, pages: Page[], address: string): Promise<Figure[]> {
  const element = { id: 'clip', type: 'video', data: { file_url: address } }
  await host.ask('meeting-state:element-add', { element })
  // Every page must be playing before the first seek, or loading the file would count as a delay.
  await Promise.all(pages.map((page) => videoStartAfter(page, 0)))
  const spreads: number[] = []
  for (const [seq, currentTime] of SEEKS.entries()) {
    const data = { _videoRuntime: { isPlaying: true, currentTime, seek: true, seq } }
    host.tell('meeting-state:element-runtime', { elementId: element.id, data })
    const starts = await Promise.all(pages.map((page) => videoStartAfter(page, currentTime)))
    // The distance between the page furthest ahead and the one furthest behind.
    spreads.push(Math.max(...starts) - Math.min(...starts))
  }
  await host.ask('meeting-state:element-remove', { elementId: element.id })
  return describe(`a shared video on ${pages.length} pages, apart after a seek`, spreads, 500)
}

/** When, by the machine's clock, a page has drawn a slide. */
const slideDrawnAt = (page: Page, slide: number) =>
  page.evaluate(
    (wanted) =>
      new Promise<number>((done) => {
        const observer = new MutationObserver(() => {
          // The space after the number keeps page 2 from matching page 20.
          if (!document.querySelector(`canvas[aria-label^="Presentation page ${wanted} "]`)) return
          observer.disconnect()
          done(performance.timeOrigin + performance.now())
        })
        // Reacts to changes of the label alone, so it has to be watching before the slide turns.
        observer.observe(document.body, { subtree: true, attributeFilter: ['aria-label'] })
      }),
    slide,
  )

/**
 * Counts the scripts that the page has requested so far with names such as `/pdf-1.js` or
 * `/pdfWorker-1.js`.
 */
const pdfCodeOf = (page: Page) =>
  page.evaluate(
    () =>
      performance.getEntriesByType('resource').filter(({ name }) => /\/pdf(\b|Worker)[^/]*\.js/.test(name))
        .length,
  )

async function measureSlides(host: TestPage, pages: Page[], address: string): Promise<Figure[]> {
  const codeBefore = await pdfCodeOf(pages[0]!)
  const element = { id: 'deck', type: 'presentation', data: { fileUrl: address } }
  await host.ask('meeting-state:element-add', { element })
  // With the first slide drawn everywhere, the load of the PDF code and the file stays out of the
  // first turn.
  await Promise.all(pages.map((page) => page.locator('[data-pdf-render-state="ready"]').waitFor()))
  const delays: number[] = []
  // The deck opens at slide 1, so 12 turns go from slide 2 to slide 13.
  for (let currentSlide = 2; currentSlide <= TURNS + 1; currentSlide += 1) {
    const drawn = Promise.all(pages.map((page) => slideDrawnAt(page, currentSlide)))
    // Gives the observers time to start in each page, and the slide before time to settle.
    await wait(SLIDE_STAYS_MS)
    const turnedAt = Date.now()
    host.tell('meeting-state:element-runtime', {
      elementId: element.id,
      data: { _presentationRuntime: { currentSlide } },
    })
    delays.push(Math.max(...(await drawn)) - turnedAt)
  }
  return [
    ...describe(`a turned slide is on all ${pages.length} pages`, delays, 200),
    { what: 'PDF code before the first PDF', measured: codeBefore, aim: 0, unit: 'files' },
    { what: 'PDF code with it', measured: await pdfCodeOf(pages[0]!), unit: 'files' },
  ]
}

/** Says how closely the pages of a room follow a shared video and a deck. */
export const measureContent = (): Promise<Figure[]> =>
  withPlatform({ demoHost: { password: HOST.password } }, async (origin) => {
    const call: TestPlatform['call'] = (...request) => callPlatform(origin, ...request)
    const { token } = (await call('POST', '/api/auth/login', { body: HOST })).body
    const host = await new TestPage({ origin, call }, 'Hana', { token }).enter()
    const browser = await chromium.launch(launchOptionsFor('light'))
    try {
      const pages: Page[] = []
      // The browser drops resource entries once its buffer is full, and `pdfCodeOf` would then
      // count too few.
      while (pages.length < PAGE_COUNT)
        pages.push(await enter(browser, origin, 'performance.setResourceTimingBufferSize(2000)'))
      const video = await storeFile(origin, token, await makeVideo(pages[0]!, 'clip.webm', 90))
      const deck = await storeFile(origin, token, makePdf('deck.pdf', 60))
      return [...(await measureSeeks(host, pages, video)), ...(await measureSlides(host, pages, deck))]
    } finally {
      host.close()
      await browser.close()
    }
  })
