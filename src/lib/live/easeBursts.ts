import { createSignal, type Live } from './Live'

/** Changes that follow each other faster than this are one burst. */
const BURST_GAP_MS = 100
/** Of a burst, so many are told as they come: whoever presses something sees it at once. */
const TOLD_AT_ONCE = 10
/** As often as a pointer needs to move smoothly. */
const SHORTEST_REST_MS = 33
const LONGEST_REST_MS = 500

/**
 * Tells of each change at once, and of a long burst of them in steps. The value itself is always the latest. Drawing may
 * take half of the time: a hundred people who raise their hands would else keep the page from everything else for seconds.
 */
export function easeBursts(source: Live<unknown>['subscribe']): Live<unknown>['subscribe'] {
  const changed = createSignal()
  let busyUntil = -Infinity
  let inBurst = 0
  let restMs = SHORTEST_REST_MS
  let isResting = false

  const tell = () => {
    const startedAt = performance.now()
    changed.emit()
    // Behind the screens, which are drawn at the end of this turn.
    queueMicrotask(() => {
      busyUntil = performance.now()
      restMs = Math.min(LONGEST_REST_MS, Math.max(SHORTEST_REST_MS, busyUntil - startedAt))
    })
  }

  source(() => {
    const now = performance.now()
    inBurst = now - busyUntil > BURST_GAP_MS ? 1 : inBurst + 1
    busyUntil = now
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
