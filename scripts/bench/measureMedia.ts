import { spawnSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright-core'
import { startLocalPlatform } from '../../local-platform/startLocalPlatform'
import { needChromium } from '../findChromium'

interface MediaFigures {
  people: number
  /** From the press on Join to the first picture of somebody else, for the last one to come. */
  firstPictureMs: number
  /** Of one person's page, while everybody sends and receives: seconds of processor time in a second. */
  processorShare: number
}

const SETTLING_MS = 4_000
const MEASURED_MS = 5_000

/** Presses Join and waits for the first picture of somebody else. */
const joinAndWait = (page: Page) =>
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

async function processorSeconds(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  return processInfo.reduce((total, { cpuTime }) => total + cpuTime, 0)
}

async function measureMeeting(origin: string, people: number): Promise<MediaFigures> {
  const browser = await chromium.launch({
    executablePath: needChromium(),
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  })
  try {
    const pages: Page[] = []
    for (let index = 0; index < people; index += 1) {
      const page = await browser.newPage()
      await page.goto(`${origin}/__media?channel=bench-${people}&uid=${1_000_001 + index}&height=720`)
      await page.getByRole('button', { name: 'Join', exact: true }).waitFor()
      pages.push(page)
    }
    const last = pages.pop()
    for (const page of pages) {
      await page.getByRole('button', { name: 'Join', exact: true }).click()
      await page.getByText('CONNECTED', { exact: true }).waitFor()
    }
    const firstPictureMs = last ? await joinAndWait(last) : 0
    await new Promise((done) => setTimeout(done, SETTLING_MS))
    const before = await processorSeconds(browser)
    await new Promise((done) => setTimeout(done, MEASURED_MS))
    const spent = (await processorSeconds(browser)) - before
    return { people, firstPictureMs, processorShare: spent / people / (MEASURED_MS / 1000) }
  } finally {
    await browser.close()
  }
}

/** The page that the measurement drives is no part of a shipped build. */
function buildWithDevPages(distFolder: string) {
  const { status } = spawnSync('npx', ['vite', 'build', '--logLevel', 'error'], {
    stdio: 'inherit',
    env: { ...process.env, HALVO_DIST: distFolder, HALVO_DEV_PAGES: '1' },
  })
  if (status !== 0) throw new Error('The build failed.')
}

const toLine = ({ people, firstPictureMs, processorShare }: MediaFigures) =>
  `  ${people} people  ${String(Math.round(firstPictureMs)).padStart(5)} ms  ` +
  `${String(Math.round(processorShare * 100)).padStart(4)} % of a core for each`

/** Says how soon people see each other, and what a meeting of two, four and six costs this machine. */
export async function measureMedia(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'halvo-bench-media-'))
  const distFolder = join(folder, 'dist')
  buildWithDevPages(distFolder)
  const platform = await startLocalPlatform({
    port: 0,
    dataFolder: join(folder, 'data'),
    distFolder,
    controls: true,
  })
  try {
    const lines = ['Meeting: from the press on Join to the first picture, and processor time']
    for (const people of [2, 4, 6]) lines.push(toLine(await measureMeeting(platform.origin, people)))
    return lines.join('\n')
  } finally {
    await platform.close()
    await rm(folder, { recursive: true, force: true })
  }
}
