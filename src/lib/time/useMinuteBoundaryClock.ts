import { useMemo, useSyncExternalStore } from 'react'
import { MINUTE_MS } from '@protocol/durations'

/** Timers may fire a moment early; the minute has then turned all the same. */
const EARLY_MS = 50

const readMinute = (): number => Math.floor((Date.now() + EARLY_MS) / MINUTE_MS) * MINUTE_MS

function subscribeToMinutes(onChange: () => void): () => void {
  let interval: ReturnType<typeof setInterval> | undefined
  const start = (): void => {
    interval = setInterval(onChange, MINUTE_MS)
    onChange()
  }
  const timeout = setTimeout(start, MINUTE_MS - (Date.now() % MINUTE_MS))
  return () => {
    clearTimeout(timeout)
    clearInterval(interval)
  }
}

/** The current minute; renders again at each whole minute of the clock. */
export function useMinuteBoundaryClock(): Date {
  const minute = useSyncExternalStore(subscribeToMinutes, readMinute, readMinute)
  return useMemo(() => new Date(minute), [minute])
}
