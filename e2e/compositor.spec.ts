/*
 * Draws one invented minute of a recording in the page `/RecordingRender` and checks its pictures
 * pixel by pixel. `recordsMinute` uploads the media and builds the timeline, `loads` hands it to
 * the page's `__rr`, and `renders` walks through `MOMENTS` in order of time, taking a picture and
 * then checking the page at each. The first test compares three such passes under a stepped clock,
 * which has to be installed before the page is opened. The second test seeks directly, without
 * that clock, and ends with a deck that cannot be loaded.
 */
import type { Page } from '@playwright/test'
import type { RecorderControl } from '../src/compositor/control/RecorderControl'
import type { RecordingTimeline } from '../src/compositor/timeline/timelineIndex'
import { makePdf, makeVideo, storeFile } from './support/mediaFiles'
import { launchOptionsFor } from './support/people/equipment'
import { installSteppedClock } from './support/steppedClock'
import { expect, type Person, test } from './support/test'

/**
 * This declaration creates nothing at run time. The name exists in the page alone, so it may be
 * used just inside functions that `evaluate` sends there.
 */
declare const __rr: RecorderControl

const BROWSER = launchOptionsFor('full')

// Where the browser repaints only a part of the page, smoothed edges may come out a shade apart.
test.use({
  equipment: 'full',
  launchOptions: { ...BROWSER, args: [...BROWSER.args!, '--disable-partial-raster'] },
})

/**
 * `countDifferences` draws on canvases of this same size, so a change here has to be made there
 * too.
 */
const STAGE = { viewport: { width: 1280, height: 720 } }
/**
 * A moment counts as different when more than 20 of its pixels differ.
 */
const STRAY_PIXELS = 20
/**
 * Months count from zero in `Date.UTC`, so this is 4 May 2026, 15:00 UTC, in milliseconds.
 */
const ZERO = Date.UTC(2026, 4, 4, 15)

/**
 * The layout has a larger space than the viewport: the second camera reaches to 980 + 900 = 1880,
 * well beyond 1280 pixels.
 */
const camera = (uid: string, x: number) => ({ kind: 'camera', uid, x, y: 210, w: 900, h: 600 })
/**
 * An event of this type gives the whole set of elements from that second on, replacing the set
 * before it. `on(50)` therefore empties the stage, and at 59 just the four elements of 57 are
 * counted.
 */
const on = (at: number, ...elements: object[]) => ({ at, type: 'elements', data: elements })

/** A minute with three people, a change of speaker, a timer, a poll, a looped video, a deck and three reactions. */
async function recordsMinute({ page, platform, token }: Person): Promise<RecordingTimeline> {
  const clip = await storeFile(platform.origin, token, await makeVideo(page, 'clip.webm', 12))
  const pdf = await storeFile(platform.origin, token, makePdf('deck.pdf', 3))
  // `serverStartTime` is in seconds, hence the division. The timer starts at second 5 with 300
  // left, so at 12.5 it has run for 7.5 and 292.5 remain, shown as 04:52 or 04:53.
  const _timerRuntime = { status: 'running', serverStartTime: ZERO / 1000 + 5, baseRemaining: 300 }
  const timer = {
    id: 't',
    type: 'timer',
    data: { timer_type: 'countdown_duration', durationSeconds: 300, _timerRuntime },
  }
  // It comes at second 5 and hides after 4000 ms, thus at 9: the moment at 7.5 still finds it and
  // the one at 12.5 does not.
  const point = {
    id: 'p',
    type: 'talking_point',
    data: { text: 'Welcome to the launch', auto_hide_ms: 4000 },
  }
  const options = [
    { text: 'Pricing', votes: 3 },
    { text: 'Hiring', votes: 1 },
  ]
  // Unlike the timer's start, `startedAt` is in milliseconds. It is set to the same second 15 at
  // which the poll appears.
  const design = { v: 2, preset: 'studio', motion: 'lively', zone: 'right', startedAt: ZERO + 15_000 }
  const poll = { id: 'q', type: 'poll', data: { question: 'What comes next?', options, design } }
  // The video loops over the five seconds from 5 to 10 and appears at second 20. At 32.1 it has
  // played for 12.1 seconds, two full rounds and 2.1 more, so it stands at 7.1.
  const playback = { start_at: 5, end_at: 10, loop: true, autoplay: true }
  const video = { id: 'v', type: 'video', data: { file_url: clip, display_mode: 'pip', playback } }
  // Both deck events use the id `d` and differ in the slide alone, so the second turns the page of
  // the same element.
  const deck = (currentSlide: number) => ({
    id: 'd',
    type: 'presentation',
    data: { file_url: pdf, _presentationRuntime: { status: 'active', currentSlide } },
  })
  // The keys are the uids that the layout's cameras refer to. Nora has no region there, which
  // makes her the "1 more off screen", and Gus has one but with his camera off.
  const roster = {
    1: { name: 'Hana' },
    2: { name: 'Gus', cameraOn: false, handRaised: true },
    3: { name: 'Nora' },
  }
  const layout = { regions: [camera('1', 40), camera('2', 980)], note: { x: 40, y: 860, w: 900, h: 110 } }
  // The list is not in order of time: the comment at 50 and the reactions at 16 come after the
  // elements of 57.
  const events = [
    { at: 0, type: 'roster', data: roster },
    { at: 0, type: 'layout', data: layout },
    { at: 0, type: 'session', data: { hostAgoraUid: '1', sessionType: 'meeting' } },
    {
      at: 0,
      type: 'brandKit',
      data: { frame: 'gradient', lowerThirdName: 'Hana Lind', lowerThirdTitle: 'Host' },
    },
    { at: 0, type: 'speaker', data: { uid: 1 } },
    { at: 14, type: 'speaker', data: { uid: 2 } },
    on(5, timer, point),
    on(15, poll),
    on(20, video),
    on(40, deck(1)),
    on(45, deck(2)),
    on(50),
    on(
      57,
      { id: 'r', type: 'qr_code', data: { url: 'https://example.com/offer', position: 'top-left' } },
      { id: 'c', type: 'crypto_ticker', data: { coins: ['bitcoin'] } },
      { ...poll, id: 'o', data: { question: 'What comes next?', options } },
      { id: 'a', type: 'cta', data: { displayMode: 'vertical', position: 'right' } },
    ),
    { at: 50, type: 'featuredComment', data: { id: 'c', user: 'Nora', message: 'Great launch!' } },
    { at: 16, type: 'reaction', data: { emoji: '❤️' } },
    { at: 16.3, type: 'reaction', data: { emoji: '😂' } },
    { at: 52, type: 'reaction', data: { emoji: '🎉' } },
  ]
  return { events, duration: 60, wallClockAtZero: ZERO }
}

async function loads(page: Page, timeline: RecordingTimeline) {
  // A page that is already there is not opened again. The third pass therefore loads the timeline
  // into a page that has drawn it once, and anything left over from that would show in the
  // pictures.
  if (!page.url().endsWith('/RecordingRender')) await page.goto('/RecordingRender')
  await expect.poll(() => page.evaluate(() => '__rr' in window)).toBe(true)
  await page.evaluate((given) => __rr.load(given), timeline)
}

/** Goes on to a moment as a renderer does: quickly through all that lies before it, and its last half second by frames. */
const goesTo = (page: Page, from: number, to: number) =>
  page.evaluate(
    async ([start, end]) => {
      // Fifteen steps of a thirtieth of a second cover the last half second. On the way to 4 they
      // run from 3.5 to about 3.967, and `seek` then draws 4 itself.
      const lastFrames = Array.from({ length: 15 }, (_, frame) => end - (15 - frame) / 30)
      // Stops before the starting moment are dropped, since the page has passed them already. The
      // two lists can overlap in time, which is why they are sorted before use.
      const stops = [...__rr.stopsBefore(end), ...lastFrames].filter((at) => at >= start)
      await __rr.fastForward(
        stops.toSorted((one, other) => one - other),
        { frames: 3 },
      )
      return __rr.seek(end)
    },
    [from, to] as const,
  )

const alphaAt = (page: Page, png: Buffer, x: number, y: number) =>
  page.evaluate(
    async ([bytes, left, top]) => {
      // The canvas is a single pixel. Drawing the picture shifted left by x and up by y puts the
      // wanted pixel on it, and the fourth byte is its alpha.
      const pen = new OffscreenCanvas(1, 1).getContext('2d')!
      pen.drawImage(await createImageBitmap(new Blob([Uint8Array.from(bytes)])), -left, -top)
      return pen.getImageData(0, 0, 1, 1).data[3]
    },
    [[...png], x, y] as const,
  )

/** How many pixels of two pictures differ by more than the browser's smoothing of edges may. */
const countDifferences = (page: Page, ...pictures: Buffer[]) =>
  page.evaluate(
    async (files) => {
      const [one, other] = await Promise.all(
        files.map(async (file) => {
          const pen = new OffscreenCanvas(1280, 720).getContext('2d')!
          pen.drawImage(
            await createImageBitmap(await (await fetch(`data:image/png;base64,${file}`)).blob()),
            0,
            0,
          )
          return pen.getImageData(0, 0, 1280, 720).data
        }),
      )
      // Each colour is weighed by its alpha, so the colour stored in a fully transparent pixel
      // makes no difference. `at | 3` is the index of the pixel's alpha: for 4, 5 and 6 it is 7.
      // Between two opaque pixels, a channel has to differ by more than 48 of 255.
      const differs = (at: number) =>
        Math.abs(one![at]! * one![at | 3]! - other![at]! * other![at | 3]!) > 48 * 255
      let count = 0
      // Four bytes make a pixel, and a pixel counts once however many of its three colours differ.
      for (let at = 0; at < one!.length; at += 4)
        if (differs(at) || differs(at + 1) || differs(at + 2)) count++
      return count
    },
    pictures.map((picture) => picture.toString('base64')),
  )

const videoTime = (page: Page) =>
  page.locator('video').evaluate(({ currentTime }: HTMLVideoElement) => currentTime)

/** Moments of the minute, and what must be true of each. */
const MOMENTS: [t: number, check: (page: Page, hold: number) => Promise<void> | void][] = [
  [3, (page) => expect(page.getByText('1 more off screen')).toBeVisible()],
  [4, (_, hold) => expect(hold).toBe(1)],
  [7.5, (page) => expect(page.getByText('Welcome to the launch')).toBeVisible()],
  [
    12.5,
    async (page) => {
      // The expression leaves room for either rounding of 292.5 seconds.
      await expect(page.getByRole('timer')).toHaveText(/^04:5[23]$/)
      await expect(page.getByText('Welcome to the launch')).toHaveCount(0)
    },
  ],
  [15.3, (page) => expect(page.getByText('What comes next?')).toBeAttached()],
  [17.5, (page) => expect(page.locator('.hv-effect-particle').first()).toHaveText('❤️')],
  [32.1, async (page) => expect(await videoTime(page)).toBeCloseTo(7.1)],
  [41, (page) => expect(page.getByRole('img', { name: 'Presentation page 1 of 3' })).toBeVisible()],
  [46, (page) => expect(page.getByRole('img', { name: 'Presentation page 2 of 3' })).toBeVisible()],
  [52.5, (page) => expect(page.getByText('Great launch!')).toBeVisible()],
  [59, (page) => expect(page.locator('[data-element-kind]')).toHaveCount(4)],
]

async function renders(page: Page, timeline: RecordingTimeline, name: string): Promise<Buffer[]> {
  await loads(page, timeline)
  const pictures = []
  for (const [index, [t, check]] of MOMENTS.entries()) {
    // Each step starts where the last one ended, and the first at 0. `hold` is what `seek` reports
    // for the moment: at 4 it has to be 1, and the next events of the timeline come at 5, one
    // second later.
    const { hold } = await goesTo(page, MOMENTS[index - 1]?.[0] ?? 0, t)
    // The picture is taken before the check, so the time a check spends waiting cannot change it.
    // Omitting the background keeps the holes transparent instead of white.
    pictures.push(
      await page.screenshot({ omitBackground: true, path: test.info().outputPath(`${name}-${t}.png`) }),
    )
    await check(page, hold)
  }
  return pictures
}

test('the compositor draws every moment the same way twice, and leaves holes for the videos', async ({
  person,
}) => {
  test.slow()
  const [hana, first, second] = await Promise.all([
    person('Hana', { signedIn: true }),
    person('First', STAGE),
    person('Second', STAGE),
  ])
  await hana.opens('/Dashboard')
  const timeline = await recordsMinute(hana)
  // The page was needed to make the video, so it can be closed only after the minute is recorded.
  await hana.page.close()
  // With fixed prices the ticker has the same figures to show in all three passes.
  await hana.platform.fault({ switch: 'prices', prices: { bitcoin: { usd: 64_210.5, change24h: -1.25 } } })
  // An init script runs in documents opened after it is added, so this has to come before
  // `renders` opens the page.
  for (const { page } of [first, second]) await page.addInitScript(installSteppedClock)

  const pictures = await renders(first.page, timeline, 'first')
  // Returns the times at which the given pictures differ from those of the first pass, matched by
  // index. Given the first pass without its first picture, it compares each moment with the
  // following one and names the earlier. The page serves just as a place to decode the images.
  const differing = async (others: Buffer[]) => {
    const counts = await Promise.all(
      others.map((other, index) => countDifferences(first.page, other, pictures[index]!)),
    )
    return MOMENTS.filter((_, index) => counts[index]! > STRAY_PIXELS).map(([t]) => t)
  }
  expect(await differing(await renders(second.page, timeline, 'second')), 'on another page').toEqual([])
  expect(await differing(await renders(first.page, timeline, 'again')), 'after a second load').toEqual([])
  // Each moment against the next: only the two of the still stage are alike.
  expect(await differing(pictures.slice(1))).toEqual(MOMENTS.slice(1, -1).map(([t]) => t))
  // The points fit a layout drawn at two thirds of its size. The gap between the cameras, 940 to
  // 980, then lies at about 627 to 653, around x 640, with 320 and 960 inside the cameras on
  // either side.
  const alphas = [320, 640, 960].map((x) => alphaAt(first.page, pictures[0]!, x, 300))
  expect(await Promise.all(alphas), 'a camera, the backdrop, a camera that is off').toEqual([0, 255, 255])
})

test('without a clock it still steps a video, speaks the account’s language, and refuses a broken deck', async ({
  person,
}) => {
  const hana = await person('Hana', { signedIn: true, ...STAGE })
  const { page } = hana
  await page.goto('/Dashboard')
  const timeline = await recordsMinute(hana)
  // Nothing was stored at this address. The deck is due at 55, so the seek to 23 comes before it
  // and the one to 56 needs it.
  const broken = on(55, {
    id: 'b',
    type: 'presentation',
    data: { file_url: `${hana.platform.origin}/gone.pdf` },
  })
  await loads(page, { ...timeline, events: [...timeline.events, broken], locale: 'es' })
  await page.evaluate(() => __rr.seek(23))
  // The video appeared at 20 and starts from 5, so three seconds later it stands at 8. The
  // position is read once, so the video must be in place when `seek` resolves.
  expect(await videoTime(page)).toBeCloseTo(8)
  // `count` does not wait as `toBeVisible` would, so the translated text has to be there as soon
  // as the seek is over.
  expect(await page.getByText('1 más fuera de pantalla').count()).toBe(1)
  await expect(page.evaluate(() => __rr.seek(56))).rejects.toThrow('Presentation PDF failed to render')
})
