import { easeOut, toCssEasing, type Ease } from './easing'

/** A look as CSS properties. Use `translate`, `scale` and `rotate`: they combine, where `transform` replaces. */
export type Look = Readonly<Record<string, string | number>>

type Targets = Element | Iterable<Element> | null | undefined

export interface Step {
  /** Seconds from the start of the timeline. */
  at?: number
  /** Seconds. */
  duration: number
  ease?: Ease
  /** Seconds between one target and the next. */
  stagger?: number
  /** Staggers from the last target to the first. */
  isReversed?: boolean
}

export interface Timeline {
  /** Lets targets come from a look to how they normally are. */
  from: (targets: Targets, look: Look, step: Step) => Timeline
  /** Lets targets go to a look and stay there. */
  to: (targets: Targets, look: Look, step: Step) => Timeline
  /** Plays several looks one after another; `offset` (0 to 1) in a look says when it is reached. */
  through: (targets: Targets, looks: readonly Look[], step: Step) => Timeline
  /** Calls back on every frame with the way gone so far, 0 to 1: for numbers and drawings. */
  each: (onFrame: (progress: number) => void, step: Step) => Timeline
  call: (run: () => void, at: number) => Timeline
  /** Jumps to the end: everything stands where it would, and the timeline reports that it is done. */
  finish: () => void
  /** Takes all effects away and reports nothing. */
  cancel: () => void
}

const STANDARD_EASE = easeOut(2)

const listOf = (targets: Targets): Element[] => {
  if (!targets) return []
  return targets instanceof Element ? [targets] : [...targets]
}

/** Follows a step frame by frame; the browser's own animations can't change texts. */
function followFrames(onFrame: (progress: number) => void, { at = 0, duration, ease = STANDARD_EASE }: Step) {
  const startsAtMs = performance.now() + at * 1000
  let frame = 0
  const draw = () => {
    const time = (performance.now() - startsAtMs) / (duration * 1000)
    if (time >= 0) onFrame(ease(Math.min(1, time)))
    if (time < 1) frame = requestAnimationFrame(draw)
  }
  frame = requestAnimationFrame(draw)
  return {
    finish: () => {
      cancelAnimationFrame(frame)
      onFrame(1)
    },
    cancel: () => cancelAnimationFrame(frame),
  }
}

/**
 * Plays steps at their times, from now on. The browser animates on its own, so a busy page doesn't make it stutter.
 * Add all steps at once; `onDone` runs when the last of them has ended.
 */
export function createTimeline({ onDone }: { onDone?: () => void } = {}): Timeline {
  const running: { finish: () => void; cancel: () => void }[] = []
  const timers: ReturnType<typeof setTimeout>[] = []
  let lengthS = 0
  let isOver = false

  const reach = (endS: number) => {
    lengthS = Math.max(lengthS, endS)
  }
  const close = () => {
    isOver = true
    timers.forEach(clearTimeout)
  }
  const end = () => {
    if (isOver) return
    close()
    onDone?.()
  }

  const play = (targets: Targets, looks: readonly Look[], step: Step, fill: FillMode) => {
    const { at = 0, duration, ease = STANDARD_EASE, stagger = 0, isReversed = false } = step
    const elements = isReversed ? listOf(targets).toReversed() : listOf(targets)
    elements.forEach((element, index) => {
      const delayS = at + index * stagger
      reach(delayS + duration)
      running.push(
        element.animate(looks as Keyframe[], {
          delay: delayS * 1000,
          duration: duration * 1000,
          easing: toCssEasing(ease),
          fill,
        }),
      )
    })
    return timeline
  }

  const timeline: Timeline = {
    from: (targets, look, step) => play(targets, [{ ...look, offset: 0 }], step, 'backwards'),
    to: (targets, look, step) => play(targets, [{ ...look, offset: 1 }], step, 'forwards'),
    through: (targets, looks, step) => play(targets, looks, step, 'both'),
    each: (onFrame, step) => {
      reach((step.at ?? 0) + step.duration)
      running.push(followFrames(onFrame, step))
      return timeline
    },
    call: (run, at) => {
      reach(at)
      timers.push(setTimeout(run, at * 1000))
      return timeline
    },
    finish: () => {
      if (isOver) return
      for (const animation of running) animation.finish()
      end()
    },
    cancel: () => {
      close()
      for (const animation of running) animation.cancel()
    },
  }
  queueMicrotask(() => {
    if (!isOver) timers.push(setTimeout(end, lengthS * 1000))
  })
  return timeline
}
