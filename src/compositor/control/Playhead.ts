import { isDesignerElement } from '@/elements/records/designed/liveElementDesign'
import { realNow } from '@/lib/time/realTime'
import { effectLengthMs } from '@/stage/overlays/effects/particles'
import { findEffect } from '@/stage/rules/reactionEffects'
import type { RecordingScene } from '../stage/RecordingScene'
import {
  buildTimelineIndex,
  countUpTo,
  timelineStateAt,
  type RecordingTimeline,
} from '../timeline/timelineIndex'
import { seedChance } from './seedChance'
import { virtualClock } from './VirtualClock'

/** How long the renderer may keep a picture while something on it moves: one frame. */
export const MIN_HOLD_S = 1 / 30
/**
 * How long it may keep a picture with a clock or a ticker. Also the smallest step of a
 * fast-forward.
 */
export const MIN_STEP_S = 0.25
export const TIME_TOLERANCE_S = 0.000_001
/** A burst of reactions or effects is skipped if it comes this soon after the last. */
const BURST_SPACING_S = 0.6
/** New content is taken to animate this long where the clock cannot tell. */
const ENTRANCE_S = 1.5

/** The place in one loaded timeline. It moves the clock and the scene, and knows how long the picture will stay. */
export class Playhead {
  /** The stage has changed since its content was last waited for. */
  isDirty = false
  readonly #scene: RecordingScene
  readonly #duration: number
  readonly #index
  readonly #anchors
  #anchorsPassed = 0
  #bursts = { passed: 0, lastAt: -Infinity, endsAt: -Infinity }
  #shown = { signature: '', content: '', enteredAt: -Infinity }
  #time = -Infinity

  constructor({ events, duration, clockAnchors, wallClockAtZero }: RecordingTimeline, scene: RecordingScene) {
    this.#scene = scene
    this.#duration = duration
    this.#index = buildTimelineIndex(events)
    this.#anchors = (clockAnchors ?? [])
      .filter(({ at, epoch }) => Number.isFinite(at) && epoch > 0)
      .toSorted((one, other) => one.at - other.at)
    virtualClock().reset?.(wallClockAtZero ?? realNow())
  }

  stateAt(t: number) {
    return timelineStateAt(this.#index, t + TIME_TOLERANCE_S)
  }

  stopsBefore(t: number): number[] {
    const times = new Set([...this.#index.changeTimes, ...this.#anchors.map(({ at }) => at)])
    return [...times].filter((at) => at < t - TIME_TOLERANCE_S).toSorted((one, other) => one - other)
  }

  /** Clock anchors and bursts happen once. They are not repeated after a move back. */
  async moveTo(t: number): Promise<void> {
    const hasClockJumped = this.#passAnchors(t)
    await virtualClock().advanceTo?.(t * 1000)
    this.#passBursts(t)
    const { signature, frame } = this.stateAt(t)
    const hasChanged = signature !== this.#shown.signature || t < this.#time
    this.#time = t
    if (hasChanged) {
      const content = JSON.stringify(frame)
      this.#shown = {
        signature,
        content,
        enteredAt: content === this.#shown.content ? this.#shown.enteredAt : t,
      }
      this.isDirty = true
      seedChance(this.#changesUpTo(t))
    }
    // Timers read the wall clock only when they are drawn, so a jump of the clock needs a new
    // drawing.
    if (hasChanged || hasClockJumped) this.#scene.show(frame)
  }

  /** For how many seconds the picture at a time stays the same. */
  holdAt(t: number, isMoving: boolean): number {
    const clock = virtualClock()
    const { changeTimes } = this.#index
    const { elements } = this.stateAt(t).frame
    const isAnimating = clock.hasPendingAnimationFrames?.() ?? t - this.#shown.enteredAt < ENTRANCE_S
    const hasWebPage = elements.some(({ type }) => type === 'web_overlay')
    const isBursting = t < this.#bursts.endsAt
    if (isMoving || isAnimating || isBursting || hasWebPage || clock.hasRunningAnimations?.())
      return MIN_HOLD_S
    const ticks = elements.some(
      (element) => ['timer', 'crypto_ticker'].includes(element.type) || isDesignerElement(element),
    )
    const hold = Math.min(
      (changeTimes[this.#changesUpTo(t)] ?? this.#duration) - t,
      (this.#anchors[this.#anchorsPassed]?.at ?? Infinity) - t,
      Math.max(MIN_STEP_S, (clock.nextTimeoutAt?.() ?? Infinity) / 1000 - t),
      ticks ? MIN_STEP_S : Infinity,
    )
    return Math.max(MIN_HOLD_S, hold)
  }

  #changesUpTo(t: number): number {
    return countUpTo(this.#index.changeTimes, t + TIME_TOLERANCE_S, (at) => at)
  }

  #passAnchors(t: number): boolean {
    const reached = countUpTo(this.#anchors, t + TIME_TOLERANCE_S, ({ at }) => at)
    if (reached <= this.#anchorsPassed) return false
    this.#anchorsPassed = reached
    virtualClock().setEpoch?.(this.#anchors[reached - 1]!.epoch)
    return true
  }

  #passBursts(t: number): void {
    const { bursts } = this.#index
    const reached = countUpTo(bursts, t + TIME_TOLERANCE_S, ({ at }) => at)
    for (; this.#bursts.passed < reached; this.#bursts.passed++) {
      const place = this.#bursts.passed
      const { at, effectId } = bursts[place]!
      if (at - this.#bursts.lastAt < BURST_SPACING_S - TIME_TOLERANCE_S) continue
      this.#bursts.lastAt = at
      this.#bursts.endsAt = at + effectLengthMs(findEffect(effectId)!) / 1000
      this.isDirty = true
      seedChance(place)
      this.#scene.playEffect(`${effectId}__${place}`)
    }
  }
}
