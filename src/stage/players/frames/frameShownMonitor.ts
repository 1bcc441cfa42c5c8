/** Tells when the own camera is really on screen. Frames are watched only while somebody waits. */
import { createSignal } from '@/lib/live/Live'
import { type AnyTrack, readSafely } from '@/realtime/local-media/surfaces/trackTools'
import { hasVisiblePicture, onEachFrame, showsTrack } from './videoFrames'

const LEAST_SIDE_PX = 8
const PROBE_POINTS = [
  [0.5, 0.5],
  [0.25, 0.25],
  [0.75, 0.25],
  [0.25, 0.75],
  [0.75, 0.75],
] as const
const HITS_NEEDED = 3
const LONGEST_FRAME_GAP_MS = 1000
const LEAST_RUN = { frames: 3, ms: 150 }
const PROBE_EVERY_MS = { waiting: 100, showing: 500 }

/** Whether the element can be seen: not hidden, inside the window, and not under something else. */
const isElementOnScreen = (element: Element): boolean =>
  !!readSafely(() => {
    if (element.checkVisibility?.({ opacityProperty: true, visibilityProperty: true }) === false) return false
    const box = element.getBoundingClientRect()
    const [left, top] = [Math.max(0, box.left), Math.max(0, box.top)]
    const [width, height] = [Math.min(innerWidth, box.right) - left, Math.min(innerHeight, box.bottom) - top]
    if (Math.min(width, height) < LEAST_SIDE_PX) return false
    const hits = PROBE_POINTS.filter(([x, y]) =>
      element.contains(document.elementFromPoint(left + x * width, top + y * height)),
    )
    return hits.length >= HITS_NEEDED
  })

/** Whether the video's tile has finished fading in. */
const isSettled = (video: Element) => !video.closest('[data-tile-root]')?.getAnimations().length

/** Frames of one stream that followed each other without a gap. */
interface FrameRun {
  stream: unknown
  frames: number
  startedAt: number
  lastAt: number
  probedAt: number
  isShowing: boolean
}

const wakeUps = createSignal()

class FrameWatch {
  readonly #video: HTMLVideoElement
  readonly #track: AnyTrack | null
  #watching: AbortController | null = null
  #run: FrameRun | null = null

  constructor(video: HTMLVideoElement, track: AnyTrack | null) {
    this.#video = video
    this.#track = track
  }

  isVisible = () => !!this.#watching && isElementOnScreen(this.#video)

  isShowing = () => !!this.#unbrokenRun()?.isShowing && this.isVisible() && isSettled(this.#video)

  activate() {
    if (this.#watching) return
    this.#watching = new AbortController()
    onEachFrame(this.#video, () => this.#countFrame(), this.#watching.signal)
  }

  deactivate() {
    this.#watching?.abort()
    this.#watching = null
    this.#run = null
  }

  #unbrokenRun(): FrameRun | null {
    const run = this.#run
    const goesOn =
      run?.stream === this.#video.srcObject && performance.now() - run.lastAt <= LONGEST_FRAME_GAP_MS
    return goesOn && showsTrack(this.#video, this.#track) ? run : null
  }

  #countFrame() {
    const now = performance.now()
    const fresh = {
      stream: this.#video.srcObject,
      frames: 0,
      startedAt: now,
      lastAt: now,
      probedAt: 0,
      isShowing: false,
    }
    const run = (this.#run = this.#unbrokenRun() ?? fresh)
    run.frames += 1
    run.lastAt = now
    if (run.frames < LEAST_RUN.frames || now - run.startedAt < LEAST_RUN.ms) return
    if (now - run.probedAt < PROBE_EVERY_MS[run.isShowing ? 'showing' : 'waiting']) return
    const wasShowing = run.isShowing
    run.probedAt = now
    run.isShowing = this.isVisible() && isSettled(this.#video) && hasVisiblePicture(this.#video)
    if (run.isShowing && !wasShowing) wakeUps.emit()
  }
}

const watches = new Set<FrameWatch>()

/** Adds a video of the own camera; returns the function that removes it. */
export function registerFrameWatch(video: HTMLVideoElement, track: AnyTrack | null = null): () => void {
  const watch = new FrameWatch(video, track)
  watches.add(watch)
  if (wakeUps.hasListeners()) watch.activate()
  return () => {
    watch.deactivate()
    watches.delete(watch)
    wakeUps.emit()
  }
}

/**
 * Calls back once, when every visible video of the own camera shows real frames; returns the
 * function that cancels.
 */
export function waitForShownFrames(onReady: () => void, maxWaitMs = 20_000): () => void {
  const finish = () => {
    unsubscribe()
    clearTimeout(timer)
    if (!wakeUps.hasListeners()) for (const watch of watches) watch.deactivate()
  }
  const timer = setTimeout(finish, maxWaitMs)
  const unsubscribe = wakeUps.subscribe(() => {
    const visible = [...watches].filter((watch) => watch.isVisible())
    if (visible.length === 0 || !visible.every((watch) => watch.isShowing())) return
    finish()
    onReady()
  })
  for (const watch of watches) watch.activate()
  return finish
}
