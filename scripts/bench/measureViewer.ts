import { gzipSync } from 'node:zlib'
import { type Browser, chromium, type Page } from 'playwright-core'
import { launchOptionsFor } from '../../e2e/support/people/equipment'
import { withPlatform } from './withPlatform'

const HOST = { email: 'host@example.com', password: 'a bench of attendees' }
const VIEWER = '/Viewer?room=show&type=webinar'
const CHANNEL_SEATS = 5

async function post(url: string, body: object) {
  const headers = { 'Content-Type': 'application/json' }
  const answer = await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) })
  return (await answer.json()) as Record<string, unknown>
}

/** The scripts that a page has asked for, before the one of that name where one is named. */
async function weighScripts(page: Page, before?: string): Promise<number> {
  const all = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const loaded = before
    ? all.slice(
        0,
        all.findIndex((name) => name.includes(before)),
      )
    : all
  let bytes = 0
  for (const address of new Set(loaded.filter((one) => one.endsWith('.js'))))
    bytes += gzipSync(await (await fetch(address)).arrayBuffer()).length
  return Math.round(bytes / 1024)
}

async function join(page: Page, name: string) {
  await page.getByLabel('Your name').fill(name)
  await page.getByRole('button', { name: 'Join', exact: true }).click()
}

async function weighWaitingRoom(browser: Browser, origin: string): Promise<string> {
  const page = await browser.newPage()
  await page.goto(`${origin}/WaitingRoom?room=show#viewerName=Wanda`)
  await page.getByText('Please Wait').waitFor()
  const kilobytes = await weighScripts(page)
  await page.close()
  return `Waiting room: ${kilobytes} kB of script gzipped (200 or less)`
}

async function startWebinar(browser: Browser, origin: string) {
  const page = await browser.newPage({ permissions: ['camera', 'microphone'] })
  await page.goto(`${origin}/Login`)
  await page.getByLabel('Email', { exact: true }).fill(HOST.email)
  await page.getByLabel('Password', { exact: true }).fill(HOST.password)
  await page.keyboard.press('Enter')
  await page.waitForURL((url) => url.pathname !== '/Login')
  await page.goto(`${origin}/show`)
  await join(page, 'Hana')
  await page.getByRole('button', { name: 'Start webinar' }).click()
  await page.getByRole('button', { name: 'Webinar is live' }).waitFor()
}

async function weighViewer(browser: Browser, origin: string): Promise<string> {
  const page = await browser.newPage()
  await page.goto(`${origin}${VIEWER}#viewerSession=weigher&viewerName=Wim`, { waitUntil: 'commit' })
  await page.locator('[data-source=channel] video').waitFor()
  const kilobytes = await weighScripts(page, 'ChannelStage')
  await page.getByRole('button', { name: 'Leave' }).click()
  await page.close()
  return `Viewer before lazy parts: ${kilobytes} kB (300 or less)`
}

async function timeFirstPicture(browser: Browser, origin: string, source: string): Promise<number> {
  const page = await browser.newPage()
  await page.goto(origin + VIEWER)
  await page.waitForLoadState('networkidle')
  await join(page, 'Gus')
  const tookMs = await page.waitForFunction((selector) => {
    const admission = performance.getEntriesByType('resource').find(({ name }) => name.endsWith('/admit'))
    const video = document.querySelector<HTMLVideoElement>(selector)
    const isShown = admission && video && video.readyState >= video.HAVE_CURRENT_DATA
    return isShown && performance.now() - admission.startTime - admission.duration
  }, `[data-source=${source}] video`)
  const ms = Math.round(Number(await tookMs.jsonValue()))
  await page.getByRole('button', { name: 'Leave' }).click()
  await page.close()
  return ms
}

/** Takes the places in the media channel, and waits until the next attendee would get the stream. */
async function waitForStream(origin: string): Promise<void> {
  const admit = (seat: number) =>
    post(`${origin}/api/webinar-viewer/show/admit`, { viewerSessionId: `seat-${seat}` })
  for (let seat = 0; seat < CHANNEL_SEATS; seat += 1) await admit(seat)
  for (let tries = 0; !(await admit(CHANNEL_SEATS)).playbackUrl; tries += 1) {
    if (tries > 60) throw new Error('The broadcast did not start.')
    await new Promise((resolve) => setTimeout(resolve, 1_000))
  }
}

async function measure(origin: string): Promise<string> {
  const browser = await chromium.launch(launchOptionsFor('light'))
  try {
    const lines = [await weighWaitingRoom(browser, origin)]
    await startWebinar(browser, origin)
    lines.push(await weighViewer(browser, origin))
    const channelMs = await timeFirstPicture(browser, origin, 'channel')
    await waitForStream(origin)
    const streamMs = await timeFirstPicture(browser, origin, 'stream')
    lines.push(
      `From admission to the first picture: ${channelMs} ms on the channel (1,000), ${streamMs} ms on the stream (3,000)`,
    )
    return lines.join('\n')
  } finally {
    await browser.close()
  }
}

/** Says what an attendee loads, and how soon they see the session. */
export const measureViewer = (): Promise<string> => withPlatform({ seed: 'checks', demoHost: HOST }, measure)
