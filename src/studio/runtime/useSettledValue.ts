import { useEffect, useState } from 'react'
import { APP_STATE_EVENT } from '@/lib/platform/phone/appStateEvents'
import { isAppInBackground } from '@/realtime/engine/camera/watchCamera'

/** If a timer is later than this, the page was asleep. */
const SLACK_MS = 1_000

/**
 * Whether a value has been set for `settleMs` while the page was awake. The time starts anew at
 * each return to the page.
 */
export function useSettledValue(value: unknown, settleMs: number): boolean {
  const [settled, setSettled] = useState<unknown>(null)
  useEffect(() => {
    if (!value) return undefined
    const ended = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    const holdBack = () => {
      clearTimeout(timer)
      setSettled(null)
    }
    const start = () => {
      if (document.hidden || isAppInBackground()) return
      const latest = Date.now() + settleMs + SLACK_MS
      timer = setTimeout(() => (Date.now() > latest ? start() : setSettled(() => value)), settleMs)
    }
    const restart = () => {
      holdBack()
      start()
    }
    document.addEventListener('visibilitychange', restart, { signal: ended.signal })
    for (const type of ['pageshow', 'online', APP_STATE_EVENT])
      window.addEventListener(type, restart, { signal: ended.signal })
    start()
    return () => {
      ended.abort()
      holdBack()
    }
  }, [value, settleMs])
  return !!value && Object.is(settled, value)
}
