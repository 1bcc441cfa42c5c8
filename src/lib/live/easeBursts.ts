import { createSignal, type Live } from './Live'

/** Changes that follow each other faster than this are one burst. */
const BURST_GAP_MS = 100
/** The first changes of a burst are told at once, so that people see their own press work. */
const TOLD_AT_ONCE = 10
/** The shortest pause between two reports: a pointer still moves smoothly at this pace. */
const SHORTEST_REST_MS = 33
const LONGEST_REST_MS = 500

/**
 * Reports each change at once, but a long burst of changes in steps. The value itself is always the
 * latest. Each pause lasts as long as the last drawing took, because a hundred raised hands would
 * otherwise block the page for seconds.
 */
export function easeBursts(source: Live<unknown>['subscribe']): Live<unknown>['subscribe'] {
  const changed = createSignal()
  let lastActiveAt = -Infinity
  let inBurst = 0
  let restMs = SHORTEST_REST_MS
  let isResting = false

  const tell = () => {
    const startedAt = performance.now()
    changed.emit()
    // React draws the screens at the end of this turn. This runs after that.
    queueMicrotask(() => {
      lastActiveAt = performance.now()
      restMs = Math.min(LONGEST_REST_MS, Math.max(SHORTEST_REST_MS, lastActiveAt - startedAt))
    })
  }

  source(() => {
    const now = performance.now()
    inBurst = now - lastActiveAt > BURST_GAP_MS ? 1 : inBurst + 1
    lastActiveAt = now
    if (isResting) return
    if (inBurst <= TOLD_AT_ONCE) return tell()
    isResting = true
    setTimeout(() => {
      isResting = false
      tell()
    }, restMs)
  })
  return changed.subscribe
}
