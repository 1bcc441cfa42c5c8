import { useEffect, useState } from 'react'
import type { Instant } from './formats'
import { serverNow } from './serverNow'

export type Countdown = Record<'days' | 'hours' | 'minutes' | 'seconds', number>

/** The whole days, hours, minutes and seconds of a time that is left; null when none is. */
function splitCountdown(leftMs: number): Countdown | null {
  if (!(leftMs > 0)) return null
  const seconds = Math.floor(leftMs / 1000)
  return {
    days: Math.floor(seconds / 86_400),
    hours: Math.floor(seconds / 3600) % 24,
    minutes: Math.floor(seconds / 60) % 60,
    seconds: seconds % 60,
  }
}

/** The time left until an instant, anew every second; null without one, and once it has come. */
export function useCountdown(target: Instant | null | undefined): Countdown | null {
  const targetMs = target ? new Date(target).getTime() : NaN
  const [now, setNow] = useState(serverNow)
  const isRunning = targetMs > now
  useEffect(() => {
    if (!isRunning) return undefined
    const timer = setInterval(() => setNow(serverNow()), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  return splitCountdown(targetMs - now)
}
