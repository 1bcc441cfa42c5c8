import { realNow } from '@/lib/time/realTime'
import { atMost, macrotaskTurn, paintFrame, realPause, stepFrame, virtualClock } from './VirtualClock'

const POLL_MS = 50
const LONGEST_MS = { pictures: 5000, fonts: 3000, pending: 20_000, pdfs: 900_000 }

/** Frames that have loaded, or were waited for once. Unlike a picture, a frame does not say whether it is complete. */
const settledFrames = new WeakSet<EventTarget>()

/** Notes which frames have loaded, until the signal aborts. */
export function watchFrameLoads(signal: AbortSignal): void {
  document.addEventListener('load', ({ target }) => target && settledFrames.add(target), {
    capture: true,
    signal,
  })
}

export const forceLayout = (): void => void document.documentElement.getBoundingClientRect()

const loadOf = (element: Element) =>
  new Promise((resolve) => {
    for (const name of ['load', 'error']) element.addEventListener(name, resolve, { once: true })
  })

/** Returns whether there was anything to wait for, like the two functions below. */
async function awaitPictures(): Promise<boolean> {
  const images = [...document.querySelectorAll('img')].filter(({ complete }) => !complete)
  const frames = [...document.querySelectorAll('iframe')].filter((frame) => !settledFrames.has(frame))
  for (const frame of frames) settledFrames.add(frame)
  const loading = [...images, ...frames]
  if (loading.length > 0) await atMost(LONGEST_MS.pictures, Promise.all(loading.map(loadOf)))
  return loading.length > 0
}

async function awaitFonts(): Promise<boolean> {
  if (document.fonts.status === 'loaded') return false
  await atMost(LONGEST_MS.fonts, document.fonts.ready)
  return true
}

/**
 * Loads all fonts ahead. A card measures its text when it appears, and would otherwise measure it
 * in a fallback font.
 */
export const loadFonts = (): Promise<void> =>
  atMost(LONGEST_MS.fonts, Promise.allSettled([...document.fonts].map((face) => face.load())))

/** Waits for what marks itself as still loading. */
export async function awaitPending(): Promise<boolean> {
  const isPending = () => document.querySelector('[data-render-pending]') !== null
  if (!isPending()) return false
  const deadline = realNow() + LONGEST_MS.pending
  while (isPending() && realNow() < deadline) await realPause(POLL_MS)
  return true
}

/** Waits until pictures, fonts and whatever marks itself as pending are there. What takes too long is no error. */
export async function settleRender(isForced: boolean): Promise<void> {
  forceLayout()
  const waited = [await awaitPictures(), await awaitFonts(), await awaitPending()]
  // What was pending may have brought pictures of its own, as a ticker its coins' icons.
  if (waited.at(-1)) await awaitPictures()
  forceLayout()
  if (isForced || waited.includes(true)) await paintFrame()
  await macrotaskTurn()
  virtualClock().syncAnimations?.()
}

/** Whether every visible PDF is drawn; if not, it gets the animation frame in which it draws on. Throws for a broken one. */
export function pdfReady(): boolean {
  const states = [...document.querySelectorAll<HTMLElement>('[data-pdf-render-state]')]
    .filter(({ clientWidth, clientHeight }) => clientWidth > 0 && clientHeight > 0)
    .map(({ dataset }) => dataset.pdfRenderState)
  if (states.includes('error')) throw new Error('Presentation PDF failed to render')
  if (states.every((state) => state === 'ready')) return true
  stepFrame()
  return false
}

async function awaitPdfs(): Promise<void> {
  for (let pausedMs = 0; !pdfReady(); pausedMs += POLL_MS) {
    if (pausedMs >= LONGEST_MS.pdfs) throw new Error('Presentation PDF render timed out')
    await realPause(POLL_MS)
    await macrotaskTurn()
  }
}

export async function settleWithPdfs(isForced: boolean): Promise<void> {
  await macrotaskTurn()
  await macrotaskTurn()
  if (!virtualClock().waitsForPdf) await awaitPdfs()
  await settleRender(isForced)
}
