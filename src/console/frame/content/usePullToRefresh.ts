import { useEffect, useEffectEvent, useState } from 'react'

/** How far the content must follow the finger before letting go refreshes it. */
export const PULL_THRESHOLD_PX = 72

const LONGEST_PULL_PX = 120
const RESISTANCE = 0.5
/** Below this the finger may only be resting. */
const SLACK_PX = 4

type Pull = { at: 'idle' } | { at: 'pulling'; startY: number; distance: number } | { at: 'refreshing' }

const IDLE: Pull = { at: 'idle' }

/** A finger on a list that can still scroll back, or on something that it drags or draws on, is not pulling. */
function isFreeToPull(touched: EventTarget | null, area: HTMLElement): boolean {
  for (let node = touched; node instanceof Element && area.contains(node); node = node.parentElement)
    if (node.scrollTop > 0 || getComputedStyle(node).touchAction === 'none') return false
  return true
}

/** Follows the fingers on a scrolling area until the signal aborts. */
function followPulls(
  area: HTMLElement,
  show: (pull: Pull) => void,
  refresh: () => unknown,
  signal: AbortSignal,
) {
  let pull = IDLE
  const become = (next: Pull) => {
    if (!signal.aborted) show((pull = next))
  }
  const start = ({ touches, target }: TouchEvent) => {
    if (pull.at === 'refreshing') return
    const finger = touches.length === 1 && isFreeToPull(target, area) ? touches[0] : undefined
    become(finger ? { at: 'pulling', startY: finger.clientY, distance: 0 } : IDLE)
  }
  const move = (event: TouchEvent) => {
    if (pull.at !== 'pulling') return
    const movement = (event.touches[0]?.clientY ?? 0) - pull.startY
    if (movement > SLACK_PX && event.cancelable) event.preventDefault()
    become(movement > 0 ? { ...pull, distance: Math.min(movement * RESISTANCE, LONGEST_PULL_PX) } : IDLE)
  }
  const end = ({ type }: TouchEvent) => {
    if (pull.at !== 'pulling') return
    if (type === 'touchcancel' || pull.distance < PULL_THRESHOLD_PX) return become(IDLE)
    become({ at: 'refreshing' })
    void Promise.allSettled([refresh()]).then(() => become(IDLE))
  }
  area.addEventListener('touchstart', start, { passive: true, signal })
  area.addEventListener('touchmove', move, { passive: false, signal })
  area.addEventListener('touchend', end, { passive: true, signal })
  area.addEventListener('touchcancel', end, { passive: true, signal })
}

/** Lets a finger pull the area with `scrollRef` down from its top to refresh it. */
export function usePullToRefresh({ enabled, onRefresh }: { enabled: boolean; onRefresh: () => unknown }) {
  const [area, scrollRef] = useState<HTMLElement | null>(null)
  const [pull, setPull] = useState(IDLE)
  const refresh = useEffectEvent(onRefresh)
  useEffect(() => {
    if (!enabled || !area) return undefined
    const life = new AbortController()
    followPulls(area, setPull, () => refresh(), life.signal)
    return () => {
      life.abort()
      setPull(IDLE)
    }
  }, [enabled, area])
  const isRefreshing = pull.at === 'refreshing'
  const pulled = pull.at === 'pulling' ? pull.distance : 0
  return { scrollRef, isRefreshing, pullDistance: isRefreshing ? PULL_THRESHOLD_PX : pulled }
}
