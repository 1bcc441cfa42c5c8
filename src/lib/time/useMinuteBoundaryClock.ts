import { useMemo, useSyncExternalStore } from 'react'
import { MINUTE_MS } from '@protocol/durations'
import { serverNow } from './serverNow'

/** Timers may fire a moment early; the minute has then turned all the same. */
const EARLY_MS = 50

const minuteOf = (now: number): number => Math.floor((now + EARLY_MS) / MINUTE_MS) * MINUTE_MS

function subscribeToMinutes(onChange: () => void): () => void {
  let interval: ReturnType<typeof setInterval> | undefined
  const start = (): void => {
    interval = setInterval(onChange, MINUTE_MS)
    onChange()
  }
  const timeout = setTimeout(start, MINUTE_MS - (serverNow() % MINUTE_MS))
  return () => {
    clearTimeout(timeout)
    clearInterval(interval)
  }
}

/**
 * The current minute by the server's clock; renders again when the next one begins. For a time that this device has
 * noted, take its own clock: `Date.now`.
 */
export function useMinuteBoundaryClock(readNow: () => number = serverNow): Date {
  const readMinute = () => minuteOf(readNow())
  const minute = useSyncExternalStore(subscribeToMinutes, readMinute, readMinute)
  return useMemo(() => new Date(minute), [minute])
}
