import { useMemo, useSyncExternalStore } from 'react'
import { MINUTE_MS } from '@protocol/durations'
import { serverNow } from './serverNow'

/** Timers may fire a moment early; the minute has then turned all the same. */
const EARLY_MS = 50

const minuteOf = (now: number): number => Math.floor((now + EARLY_MS) / MINUTE_MS) * MINUTE_MS

function subscribeToMinutes(onChange: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  // Timers stand still while the device sleeps, so each minute is waited for anew.
  const onMinute = (): void => {
    clearTimeout(timer)
    timer = setTimeout(onMinute, MINUTE_MS - (serverNow() % MINUTE_MS))
    onChange()
  }
  onMinute()
  document.addEventListener('visibilitychange', onMinute)
  return () => {
    clearTimeout(timer)
    document.removeEventListener('visibilitychange', onMinute)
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
