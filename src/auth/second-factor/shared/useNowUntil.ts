import { useEffect, useState } from 'react'
import { serverNow } from '@/lib/time/serverNow'

/** The time, kept up to date every second until the given one is reached. */
export function useNowUntil(untilMs: number): number {
  const [nowMs, setNowMs] = useState(serverNow)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const step = () => {
      const now = serverNow()
      setNowMs(now)
      if (now < untilMs) timer = setTimeout(step, Math.min(1_000, untilMs - now))
    }
    step()
    return () => clearTimeout(timer)
  }, [untilMs])
  return nowMs
}
