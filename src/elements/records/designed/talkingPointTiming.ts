import { idText, numberOrNull } from '@protocol/fields'
import { LONGEST_AUTO_HIDE_MS } from './contentSchemas'

const RETRY_MS = 1_000

/** How long a talking point still stays: 0 when it is due, null when it never hides. Times are the server's. */
export function talkingPointRemainingMs(autoHideMs: unknown, startedAt: unknown, now: number): number | null {
  const stayMs = numberOrNull(autoHideMs) ?? 0
  const start = numberOrNull(startedAt) ?? 0
  const isTimed = stayMs > 0 && stayMs <= LONGEST_AUTO_HIDE_MS && start > 0 && Number.isFinite(now)
  return isTimed ? Math.max(0, start + stayMs - now) : null
}

interface TimedPoint {
  id?: unknown
  autoHideMs?: unknown
  startedAt?: unknown
}

interface AutoHide<Point extends TimedPoint> extends TimedPoint {
  now: () => number
  /** The talking point that is on stage at this moment. */
  getCurrent: () => Point | null | undefined
  /** Takes it off. It is called again every second until it returns true. */
  onExpire: (current: Point) => unknown
  subscribeClock?: (onChange: () => void) => () => void
}

/**
 * Has a talking point taken off the stage when its time is up, unless it was replaced. Returns the
 * function that cancels this.
 */
export function scheduleTalkingPointAutoHide<Point extends TimedPoint>(plan: AutoHide<Point>): () => void {
  const { id, autoHideMs, startedAt, now, getCurrent, onExpire, subscribeClock } = plan
  const firstWaitMs = talkingPointRemainingMs(autoHideMs, startedAt, now())
  if (!idText(id) || firstWaitMs === null) return () => {}

  let phase: 'waiting' | 'expiring' | 'cancelled' = 'waiting'
  let timer = setTimeout(check, firstWaitMs)

  function settle(answer: unknown) {
    if (phase === 'cancelled') return
    phase = 'waiting'
    if (answer !== true) timer = setTimeout(check, RETRY_MS)
  }

  function check() {
    if (phase !== 'waiting') return
    clearTimeout(timer)
    const current = getCurrent()
    if (!current || idText(current.id) !== idText(id) || current.startedAt !== startedAt) return
    const leftMs = talkingPointRemainingMs(current.autoHideMs, startedAt, now())
    if (leftMs === null) return
    if (leftMs > 0) {
      timer = setTimeout(check, leftMs)
      return
    }
    phase = 'expiring'
    Promise.resolve(current).then(onExpire).then(settle, settle)
  }

  const unsubscribe = subscribeClock?.(check)
  return () => {
    phase = 'cancelled'
    unsubscribe?.()
    clearTimeout(timer)
  }
}
