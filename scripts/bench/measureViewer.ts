/*
 * Weighs what an attendee of a webinar loads and times the first picture, both on the media
 * channel and on the stream. The steps in `measure` build on each other. The waiting room is
 * weighed before the host starts the webinar, and the channel is timed before `waitForStream`
 * takes its places. The host's page stays open until the browser closes, so the broadcast goes on
 * during the later steps.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { linkIn } from '../../e2e/support/outbox'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import type { Figure } from './figures'
import { followScripts, weighFiles } from './followScripts'
import { withPlatform } from './withPlatform'

const HOST = { email: 'host@example.com', password: 'a bench of attendees' }
const VIEWER = '/Viewer?room=show&type=webinar'
const CHANNEL_SEATS = 5
/** Words that only the media SDK, the stream player and the PDF engine hold. */
const HEAVY_CODE = /AgoraRTC|hlsMediaAttaching|GlobalWorkerOptions/

/**
 * The status isn't checked: an error that comes as JSON is returned like any other answer.
 */
async function post(url: string, body: object) {
  const headers = { 'Content-Type': 'application/json' }
  const answer = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) })
  return (await answer.json()) as Record<string, unknown>
}

/** The scripts that a page has asked for before the one of that name. */
async function weighScripts(page: Page, before: string): Promise<number> {
  const all = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  // The entries are in the order in which they were requested, so those before this index were
  // asked for earlier. The named file itself is not weighed.
  const end = all.findIndex((name) => name.includes(before))
  const loaded = all.slice(0, end)
  return weighFiles(loaded.filter((one) => one.endsWith('.js')))
}

async function join(page: Page, name: string) {
  await page.getByLabel('Your name').fill(name)
  await page.getByRole('button', { name: 'Join', exact: true }).click()
}

/** The link in the mail to somebody who has registered for a webinar of the sample people. */
async function findRegistrantsLink(origin: string): Promise<URL> {
  // Takes the first mail to this address. Its link points to the Viewer, but the caller needs just
  // the query, which identifies the registrant in the waiting room too.
  const mails = (await (await fetch(`${origin}/local/outbox`)).json()) as { to: string; text: string }[]
  const mail = mails.find(({ to }) => to === 'rita@example.com')
  return new URL(linkIn(mail?.text ?? '', '/Viewer'), origin)
}

async function weighWaitingRoom(browser: Browser, origin: string): Promise<Figure[]> {
  const { search } = await findRegistrantsLink(origin)
  const page = await browser.newPage()
  await page.goto(`${origin}/WaitingRoom${search}`)
  await join(page, 'Rita')
  const waits = page.getByRole('button', { name: 'Leave Queue' })
  await waits.waitFor()
  // The first page has also loaded what asks for the name.
  const loaded = followScripts(page)
  // The scripts are followed from here on, so this second load is the one that counts. The button
  // shows that the waiting room is back without the name being asked for again.
  await page.reload()
  await waits.waitFor()
  const { kilobytes, countWith } = await loaded()
  await page.close()
  return [
    { what: 'waiting room: scripts of the first load', measured: kilobytes, aim: 200, unit: 'kB' },
    {
      what: 'waiting room: media, stream or PDF code',
      measured: countWith(HEAVY_CODE),
      aim: 0,
      unit: 'files',
    },
  ]
}

/**
 * Signs in through the real form and starts the webinar. The page is left open on purpose: it is
 * the source of the picture that the attendees wait for.
 */
async function startWebinar(browser: Browser, origin: string) {
  const page = await browser.newPage({ permissions: ['camera', 'microphone'] })
  await page.goto(`${origin}/Login`)
  await page.getByLabel('Email', { exact: true }).fill(HOST.email)
  await page.getByLabel('Password', { exact: true }).fill(HOST.password)
  await page.keyboard.press('Enter')
  // The next address is opened only after the login page has been left; going there earlier could
  // cut off the sign-in.
  await page.waitForURL((url) => url.pathname !== '/Login')
  await page.goto(`${origin}/show`)
  await join(page, 'Hana')
  await page.getByRole('button', { name: 'Start webinar' }).click()
  await page.getByRole('button', { name: 'Webinar is live' }).waitFor()
}

async function weighViewer(browser: Browser, origin: string): Promise<Figure> {
  const page = await browser.newPage()
  await page.goto(origin + VIEWER)
  await join(page, 'Wim')
  const video = page.locator('[data-source=channel] video')
  await video.waitFor()
  // The name is asked for on the first page only.
  await page.reload()
  await video.waitFor()
  // After a reload the browser's list of resources starts anew, so what the first visit loaded for
  // the name isn't in it.
  const kilobytes = await weighScripts(page, 'ChannelStage')
  await page.getByRole('button', { name: 'Leave' }).click()
  await page.close()
  return { what: 'Viewer before lazy parts: scripts', measured: kilobytes, aim: 300, unit: 'kB' }
}

async function timeFirstPicture(browser: Browser, origin: string, source: string): Promise<number> {
  const page = await browser.newPage()
  await page.goto(origin + VIEWER)
  // The page's first requests finish before the attendee joins, so they don't compete with those
  // for the picture.
  await page.waitForLoadState('networkidle')
  await join(page, 'Gus')
  // Both times are on the page's own clock. If the admission is requested at 4,000 ms and takes 50
  // ms, a picture at 4,650 ms gives 600 ms. The selector names the source, so a video from the
  // other one doesn't end the wait.
  const tookMs = await page.waitForFunction((selector) => {
    const admission = performance.getEntriesByType('resource').find(({ name }) => name.endsWith('/admit'))
    const video = document.querySelector<HTMLVideoElement>(selector)
    const isShown = admission && video && video.readyState >= video.HAVE_CURRENT_DATA
    return isShown && performance.now() - admission.startTime - admission.duration
  }, `[data-source=${source}] video`)
  const ms = Math.round(Number(await tookMs.jsonValue()))
  // The attendee leaves by the button before the page closes, as the later steps depend on who
  // holds a place in the channel.
  await page.getByRole('button', { name: 'Leave' }).click()
  await page.close()
  return ms
}

/** Takes the places in the media channel, and waits until the next attendee would get the stream. */
async function waitForStream(origin: string): Promise<void> {
  const admit = (seat: number) =>
    post(`${origin}/api/webinar-viewer/show/admit`, { viewerSessionId: `seat-${seat}` })
  for (let seat = 0; seat < CHANNEL_SEATS; seat += 1) await admit(seat)
  // Seats 0 to 4 are taken, so seat 5 is the one that asks for the stream, again and again under
  // the same id. An answer without `playbackUrl` means another second of waiting; after about a
  // minute this gives up.
  for (let tries = 0; !(await admit(CHANNEL_SEATS)).playbackUrl; tries += 1) {
    if (tries > 60) throw new Error('The broadcast did not start.')
    await new Promise((resolve) => setTimeout(resolve, 1_000))
  }
}

async function measure(origin: string): Promise<Figure[]> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const figures = await weighWaitingRoom(browser, origin)
    await startWebinar(browser, origin)
    figures.push(await weighViewer(browser, origin))
    const channelMs = await timeFirstPicture(browser, origin, 'channel')
    await waitForStream(origin)
    const streamMs = await timeFirstPicture(browser, origin, 'stream')
    return [
      ...figures,
      { what: 'admission to first picture, on the channel', measured: channelMs, aim: 1_000, unit: 'ms' },
      { what: 'admission to first picture, on the stream', measured: streamMs, aim: 3_000, unit: 'ms' },
    ]
  } finally {
    await browser.close()
  }
}

/** Measures what an attendee loads, and how soon they see the session. */
export const measureViewer = (): Promise<Figure[]> =>
  withPlatform({ seed: 'checks', demoHost: HOST }, measure)
