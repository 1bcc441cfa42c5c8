import { type Browser, chromium, type Page } from 'playwright-core'
import { needChromium } from '../findChromium'
import { withPlatform } from './withPlatform'

const ROUNDS = 5
const SETTLING_MS = 4_000
const MEASURED_MS = 5_000

const launch = () =>
  chromium.launch({
    executablePath: needChromium(),
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  })

async function openPage(browser: Browser, origin: string, channel: string, place: number): Promise<Page> {
  const page = await browser.newPage()
  await page.goto(`${origin}/__media?channel=${channel}&uid=${1_000_001 + place}&height=720`)
  await page.getByRole('button', { name: 'Join', exact: true }).waitFor()
  return page
}

async function joinMeeting(page: Page) {
  await page.getByRole('button', { name: 'Join', exact: true }).click()
  await page.getByText('CONNECTED', { exact: true }).waitFor()
  await page.getByRole('switch', { name: 'Camera published', checked: true }).waitFor()
}

/** Presses Join and waits for the first picture of somebody else. Looks from inside: a driver would come late. */
const timeFirstPicture = (page: Page) =>
  page.evaluate(async () => {
    const startedAt = performance.now()
    for (const button of document.querySelectorAll('button'))
      if (button.textContent === 'Join') button.click()
    for (;;) {
      const others = [...document.querySelectorAll<HTMLVideoElement>('section[aria-label^="1"] video')]
      if (others.some((video) => video.getVideoPlaybackQuality().totalVideoFrames > 0)) break
      await new Promise((done) => setTimeout(done, 5))
    }
    return performance.now() - startedAt
  })

/** Two people in browsers of their own, as in life. */
async function measureFirstPicture(origin: string, round: number): Promise<number> {
  const browsers = await Promise.all([launch(), launch()])
  try {
    const [host, guest] = await Promise.all(
      browsers.map((browser, place) => openPage(browser, origin, `first-${round}`, place)),
    )
    if (!host || !guest) throw new Error('A page is missing.')
    await joinMeeting(host)
    // People see themselves before they join, so their devices are open.
    await guest.evaluate(async () => {
      const preview = document.createElement('video')
      preview.srcObject = await navigator.mediaDevices.getUserMedia({ audio: true, video: true })
      document.body.append(preview)
    })
    return await timeFirstPicture(guest)
  } finally {
    await Promise.all(browsers.map((browser) => browser.close()))
  }
}

async function processorSeconds(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  return processInfo.reduce((total, { cpuTime }) => total + cpuTime, 0)
}

/** How much of a core each person takes while all of them send and receive. */
async function measureProcessor(origin: string, people: number): Promise<number> {
  const browser = await launch()
  try {
    for (let place = 0; place < people; place += 1)
      await joinMeeting(await openPage(browser, origin, `cost-${people}`, place))
    await new Promise((done) => setTimeout(done, SETTLING_MS))
    const before = await processorSeconds(browser)
    const startedAt = performance.now()
    await new Promise((done) => setTimeout(done, MEASURED_MS))
    const spent = (await processorSeconds(browser)) - before
    return spent / people / ((performance.now() - startedAt) / 1000)
  } finally {
    await browser.close()
  }
}

async function measureMeetings(origin: string): Promise<string> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) times.push(await measureFirstPicture(origin, round))
  times.sort((one, other) => one - other)
  const middle = Math.round(times[Math.floor(ROUNDS / 2)] ?? 0)
  const costs: string[] = []
  for (const people of [2, 4, 6]) {
    const share = Math.round((await measureProcessor(origin, people)) * 100)
    costs.push(`${people} people: ${share} %`)
  }
  return [
    `Meeting: the first picture comes ${middle} ms after the press on Join`,
    `  processor for each person at 720p, in percent of a core: ${costs.join(', ')}`,
  ].join('\n')
}

/** Says how soon people see each other, and what a meeting of two, four and six costs this machine. */
export const measureMedia = (): Promise<string> => withPlatform({ hasDevPages: true }, measureMeetings)
