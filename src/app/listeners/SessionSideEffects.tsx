import { useEffect } from 'react'
import { isLiveSessionPage, subscribeLiveSession } from '@/lib/live/liveSession'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'

/** What the whole page owes to a live session. */
export function SessionSideEffects() {
  // The desktop shell holds back updates and restarts while somebody is live.
  useEffect(() => {
    const tellShell = () => getDesktopBridge()?.setLiveSession?.(isLiveSessionPage())
    tellShell()
    return subscribeLiveSession(tellShell)
  }, [])
  return null
}
