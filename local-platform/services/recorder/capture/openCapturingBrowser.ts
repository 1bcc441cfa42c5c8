import { fork } from 'node:child_process'
import { createRequire } from 'node:module'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { wait } from '@/lib/async/wait'
import type { CapturedPacket, CaptureFormat } from './packets'

/** Far more than the program needs for a frame and its sound. */
const MEMORY_LIMIT_MB = 512
const CLOSING_LIMIT_MS = 10_000

export interface BrowserWish {
  program: string
  address: string
  onPackets: (packets: CapturedPacket[], format: CaptureFormat) => void
  /** The browser has crashed, or captures no more. */
  onLost: (reason: string) => void
}

/** A browser without a window that shows one page. */
export interface CapturingBrowser {
  startCapturing: () => Promise<void>
  /**
   * Resolves when the captured picture shows the room as it was at this call. A key frame follows
   * at once.
   */
  catchUp: (behindMs: number) => Promise<void>
  close: () => Promise<void>
}

/** What the platform tells the program that drives a browser. */
export type BrowserOrder =
  | { do: 'open'; program: string; address: string }
  | { do: 'capture' | 'send a key frame' | 'close' }

/** What that program tells the platform. */
export type BrowserNews =
  | { is: 'open' | 'capturing' }
  | { is: 'failed' | 'lost'; reason: string }
  | { is: 'captured'; packets: CapturedPacket[]; format: CaptureFormat }

/**
 * Opens an address in a new browser, controlled by its own process. A web page on the stage can
 * make the browser send messages of any length, and reading them would block the platform.
 */
export async function openCapturingBrowser({
  program,
  address,
  onPackets,
  onLost,
}: BrowserWish): Promise<CapturingBrowser> {
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  const driver = fork(fileURLToPath(new URL('driveBrowser.ts', import.meta.url)), [], {
    cwd: fileURLToPath(new URL('../../../..', import.meta.url)),
    execArgv: ['--import', loader, `--max-old-space-size=${MEMORY_LIMIT_MB}`],
    serialization: 'advanced',
  })
  const ended = new Promise<void>((resolve) => {
    driver.once('exit', () => resolve())
    driver.once('error', () => resolve())
  })
  const order = (wish: BrowserOrder) => {
    if (driver.connected) driver.send(wish, () => {})
  }
  const until = (wanted: BrowserNews['is']) =>
    new Promise<void>((resolve, reject) => {
      driver.on('message', (news: BrowserNews) => {
        if (news.is === wanted) resolve()
        else if (news.is === 'failed') reject(new Error(news.reason))
      })
      void ended.then(() => reject(new Error('The browser has ended.')))
    })
  const close = async () => {
    order({ do: 'close' })
    // A busy driver doesn't react, so it is killed. Its browser ends with it.
    const limit = setTimeout(() => driver.kill('SIGKILL'), CLOSING_LIMIT_MS)
    await ended
    clearTimeout(limit)
  }

  driver.on('message', (news: BrowserNews) => {
    if (news.is === 'captured') onPackets(news.packets, news.format)
    else if (news.is === 'lost') onLost(news.reason)
  })
  void ended.then(() => onLost('The browser has ended.'))
  order({ do: 'open', program, address })
  try {
    await until('open')
  } catch (error) {
    driver.kill('SIGKILL')
    throw error
  }
  return {
    startCapturing() {
      order({ do: 'capture' })
      return until('capturing')
    },
    async catchUp(behindMs) {
      await wait(behindMs)
      order({ do: 'send a key frame' })
    },
    close,
  }
}
