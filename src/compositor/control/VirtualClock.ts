import { realTimeout } from '@/lib/time/realTime'

const LONGEST_PAINT_WAIT_MS = 100

/** The clock that a renderer may put on the page, so that timers and animations follow the timeline. Times in ms. */
export type VirtualClock = Partial<{
  reset: (wallClockAtZero: number) => void
  setEpoch: (epoch: number) => void
  advanceTo: (time: number) => unknown
  now: () => number
  nextTimeoutAt: () => number | null | undefined
  /** Runs one animation frame. */
  frame: () => void
  syncAnimations: () => void
  hasRunningAnimations: () => boolean
  hasPendingAnimationFrames: () => boolean
  realDateNow: () => number
  realSetTimeout: (run: () => void, ms: number) => unknown
  realRaf: (run: () => void) => unknown
  /** The renderer calls `pdfReady` itself, so the page need not wait for PDFs. */
  waitsForPdf: boolean
}>

/** The renderer's clock; without one, a clock that can do nothing. */
export const virtualClock = (): VirtualClock => (globalThis as { __vclock?: VirtualClock }).__vclock ?? {}

/** Lets the page draw one frame at the clock's time. */
export function stepFrame(): void {
  virtualClock().frame?.()
  virtualClock().syncAnimations?.()
}

export const realPause = (ms: number) => new Promise<void>((resolve) => realTimeout(resolve, ms))

/** Waits for something, but no longer than a real time. */
export function atMost(ms: number, awaited: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const callOff = realTimeout(resolve, ms)
    const finish = () => {
      callOff()
      resolve()
    }
    awaited.then(finish, finish)
  })
}

/** Lets work that React has queued run. A timer would not do: the clock holds it. */
export function macrotaskTurn(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () => {
      port1.close()
      resolve()
    })
    port1.start()
    port2.postMessage(null)
  })
}

/** Waits for the browser's own next frame. */
export function paintFrame(): Promise<void> {
  const clock = virtualClock()
  const painted = new Promise<unknown>((resolve) => {
    const run = () => resolve(null)
    if (clock.realRaf) clock.realRaf(run)
    else requestAnimationFrame(run)
  })
  return atMost(LONGEST_PAINT_WAIT_MS, painted)
}
