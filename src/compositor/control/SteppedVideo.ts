import { realTimeout } from '@/lib/time/realTime'
import { videoRuntimeAt, type TimelineVideoEntry } from '../timeline/videoRuntime'
import { atMost, paintFrame } from './VirtualClock'

/** A video this close to its target is not moved. */
const TOLERANCE_S = 0.02
/** The very end of a file has no picture. */
const END_MARGIN_S = 0.05
const LONGEST_MS = { loadedmetadata: 8000, seeked: 3000, loadeddata: 3000 }
const LONGEST_PRESENTING_MS = 1000
/** A picture that is further than this from the target is one from before the jump. */
const LONGEST_PICTURE_S = 0.5
/** A video that plays on moves less than this from one frame to the next. */
const LONGEST_STEP_S = 0.25
const HAVE_CURRENT_DATA = 2

type MediaEvent = keyof typeof LONGEST_MS

/** Whether the event came; not after an error or a time-out. */
function awaitMediaEvent(video: HTMLVideoElement, name: MediaEvent, begin?: () => void): Promise<boolean> {
  if (video.error) return Promise.resolve(false)
  return new Promise((resolve) => {
    const listening = new AbortController()
    const finish = (hasCome: boolean) => {
      callOff()
      listening.abort()
      resolve(hasCome)
    }
    const callOff = realTimeout(() => finish(false), LONGEST_MS[name])
    video.addEventListener(name, () => finish(true), { signal: listening.signal })
    video.addEventListener('error', () => finish(false), { signal: listening.signal })
    try {
      begin?.()
    } catch {
      finish(false)
    }
  })
}

/** Whether the video got to a time. "seeked" may come while the old picture still shows, so this waits for the new one. */
async function jumpTo(video: HTMLVideoElement, target: number): Promise<boolean> {
  let request = 0
  const presented = new Promise<void>((resolve) => {
    request = video.requestVideoFrameCallback(function check(_, { mediaTime }) {
      if (Math.abs(mediaTime - target) < LONGEST_PICTURE_S) resolve()
      else request = video.requestVideoFrameCallback(check)
    })
  })
  const isThere = await awaitMediaEvent(video, 'seeked', () => (video.currentTime = target))
  if (isThere) await atMost(LONGEST_PRESENTING_MS, presented).then(paintFrame)
  video.cancelVideoFrameCallback(request)
  return isThere
}

/** A file video that never plays, but is set to each moment. When it breaks, its last good picture stands in. */
export class SteppedVideo {
  readonly #video: HTMLVideoElement
  readonly #still = document.createElement('canvas')
  /** "recovering": the file is tried again while the last good picture covers it. */
  #state: 'live' | 'frozen' | 'recovering' = 'live'
  #hasStill = false
  #commandAt?: number
  /**
   * Events of a slow file that were waited for once. They are not waited for again at every frame.
   */
  readonly #awaited = new Set<MediaEvent>()

  constructor(video: HTMLVideoElement) {
    this.#video = video
  }

  /** Brings the picture to a time. Returns whether the video moves there. */
  async align(entry: TimelineVideoEntry, t: number): Promise<boolean> {
    if (entry.at !== this.#commandAt && this.#state === 'frozen') this.#thaw()
    this.#commandAt = entry.at
    if (this.#state === 'frozen') return false
    const video = this.#video
    video.pause()
    if (!Number.isFinite(video.duration)) await this.#awaitOnce('loadedmetadata')
    const canSeek = !video.error && Number.isFinite(video.duration) && !video.seeking
    const { currentTime, isPlaying } = videoRuntimeAt(entry, t, canSeek ? video.duration : 0)
    const isThere =
      canSeek && (await this.#seek(Math.min(currentTime, Math.max(0, video.duration - END_MARGIN_S))))
    if (isThere || this.#state !== 'recovering') this.#capture()
    if (video.error) this.#freeze()
    return isPlaying && !video.error
  }

  /** Takes the still away and shows the video itself. */
  uncover(): void {
    this.#still.remove()
    this.#video.style.visibility = ''
  }

  async #seek(target: number): Promise<boolean> {
    const video = this.#video
    const isAtTarget = () => Math.abs(video.currentTime - target) < TOLERANCE_S
    if (!isAtTarget()) {
      const playsOn = Math.abs(video.currentTime - target) < LONGEST_STEP_S
      if (!(await jumpTo(video, target))) return false
      // After a longer jump the browser may load the new picture and still show the old one. A
      // second jump makes it show the new one.
      if (!playsOn && !(await jumpTo(video, target))) return false
    }
    if (video.readyState < HAVE_CURRENT_DATA) await this.#awaitOnce('loadeddata')
    if (video.readyState >= HAVE_CURRENT_DATA) this.#awaited.delete('loadeddata')
    return !video.error && !video.seeking && isAtTarget()
  }

  async #awaitOnce(name: MediaEvent): Promise<void> {
    if (this.#awaited.has(name)) return
    this.#awaited.add(name)
    await awaitMediaEvent(this.#video, name)
  }

  #capture(): void {
    const { readyState, videoWidth: width, videoHeight: height } = this.#video
    if (readyState < HAVE_CURRENT_DATA || width === 0) return
    Object.assign(this.#still, { width, height }).getContext('2d')?.drawImage(this.#video, 0, 0)
    this.#hasStill = true
    if (this.#state !== 'recovering') return
    this.uncover()
    this.#state = 'live'
  }

  #freeze(): void {
    this.#state = 'frozen'
    if (!this.#hasStill) return
    this.#still.className = `${this.#video.className} pointer-events-none absolute inset-0`
    this.#video.after(this.#still)
    this.#video.style.visibility = 'hidden'
  }

  #thaw(): void {
    this.#state = this.#hasStill ? 'recovering' : 'live'
    this.#awaited.clear()
    this.#video.load()
  }
}
