import { loadCatalog } from '@/lib/language/catalogs'
import { getDefaultLocale, normalizeLocale } from '@/lib/language/interfaceLocale'
import type { RecordingScene } from '../stage/RecordingScene'
import type { RecordingTimeline } from '../timeline/timelineIndex'
import { videoRuntimeAt, type TimelineVideoEntry } from '../timeline/videoRuntime'
import { alignTimelineVideos } from './alignTimelineVideos'
import { MIN_HOLD_S, MIN_STEP_S, Playhead, TIME_TOLERANCE_S } from './Playhead'
import { awaitPending, forceLayout, loadFonts, pdfReady, settleRender, settleWithPdfs } from './settle'
import { macrotaskTurn, paintFrame, stepFrame, virtualClock } from './VirtualClock'

const MAX_STEPS_PER_TARGET = 10_000

/** What a seek resolves to. */
export interface SeekResult {
  /** For how many seconds the picture stays as it is. */
  hold: number
  /**
   * The players of video services, which the page can't move: the renderer does. A quick seek lists
   * none.
   */
  embeds?: { id: string; time: number; commandAt: number; isPlaying: boolean }[]
}

/** What a renderer drives the page with, as `window.__rr`. Times are seconds; it awaits each call before the next. */
export class RecorderControl {
  readonly #scene: RecordingScene
  /** What the renderer has said of embedded videos, by id and source. */
  readonly #embedDurations = new Map<string, number>()
  #loaded?: Playhead

  constructor(scene: RecordingScene) {
    this.#scene = scene
  }

  /** Starts afresh, with an empty stage. */
  readonly load = async (timeline: RecordingTimeline): Promise<{ events: number }> => {
    const locale = normalizeLocale(timeline.locale || getDefaultLocale())
    await Promise.all([loadCatalog(locale), loadFonts()])
    this.#scene.reset(locale)
    this.#embedDurations.clear()
    this.#loaded = new Playhead(timeline, this.#scene)
    await settleWithPdfs(false)
    return { events: timeline.events.length }
  }

  /**
   * Shows the stage at a time. A quick seek is only a step on the way: it moves no videos and waits
   * for no content to load.
   */
  readonly seek = async (t: number, { quick = false, frames = 3 } = {}): Promise<SeekResult> => {
    await this.#playhead.moveTo(t)
    stepFrame()
    return quick ? this.#passThrough(frames) : this.#comeToRest(t)
  }

  /**
   * Passes through all targets and the page's timers between them, so that everything happens in
   * the order in which it happened live.
   */
  readonly fastForward = async (times: readonly number[], { frames = 1 } = {}): Promise<true> => {
    const clock = virtualClock()
    const nextStep = () =>
      Math.max((clock.nextTimeoutAt?.() ?? Infinity) / 1000, (clock.now?.() ?? Infinity) / 1000 + MIN_STEP_S)
    for (const target of times) {
      for (let steps = 0; steps < MAX_STEPS_PER_TARGET && nextStep() < target - TIME_TOLERANCE_S; steps++)
        await this.seek(nextStep(), { quick: true, frames })
      await this.seek(target, { quick: true, frames })
    }
    return true
  }

  /** The times at which something happened before a time: the targets of a fast-forward to it. */
  readonly stopsBefore = (t: number): number[] => this.#playhead.stopsBefore(t)

  /** Where an embedded video is at a time; null when it is not on stage. */
  readonly embedPosition = (id: string, t: number, duration = 0) => {
    const entry = this.#playhead.stateAt(t).videos.get(id)
    if (!entry) return null
    if (duration > 0) this.#embedDurations.set(`${id} ${entry.source}`, duration)
    return this.#embedRuntime(id, entry, t)
  }

  readonly pdfReady = pdfReady

  /** For a renderer that has waited for the PDFs itself. */
  readonly finishSettle = (): Promise<void> => settleRender(true)

  get #playhead(): Playhead {
    if (!this.#loaded) throw new Error('load() first')
    return this.#loaded
  }

  #embedRuntime(id: string, entry: TimelineVideoEntry, t: number) {
    return videoRuntimeAt(entry, t, this.#embedDurations.get(`${id} ${entry.source}`))
  }

  async #passThrough(frames: number): Promise<SeekResult> {
    if (this.#playhead.isDirty && frames > 1) {
      // A ticker starts to move when its prices have loaded. Waiting here makes it start at this
      // step.
      await awaitPending()
      forceLayout()
      await paintFrame()
      this.#playhead.isDirty = false
    }
    for (let frame = 0; frame < frames; frame++) {
      await macrotaskTurn()
      stepFrame()
    }
    return { hold: MIN_HOLD_S }
  }

  async #comeToRest(t: number): Promise<SeekResult> {
    const playhead = this.#playhead
    const wasDirty = playhead.isDirty
    const { moving, embeds } = await alignTimelineVideos(playhead.stateAt(t).videos, t)
    await settleWithPdfs(wasDirty)
    playhead.isDirty = false
    return {
      hold: playhead.holdAt(t, wasDirty || moving),
      embeds: embeds.map(({ id, entry }) => {
        return { id, time: t, commandAt: entry.at, isPlaying: this.#embedRuntime(id, entry, t).isPlaying }
      }),
    }
  }
}
