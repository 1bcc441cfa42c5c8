import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { subscribeRoomMoved } from '@/lib/api/roomMoved'
import { isLiveSessionPage, subscribeLiveSession } from '@/lib/live/liveSession'
import { getDesktopBridge } from '@/lib/platform/desktopBridge'

/** What the whole page owes to a live session. */
export function SessionSideEffects() {
  const client = useQueryClient()
  // The room's data comes from somewhere else now; the page itself stays.
  useEffect(() => subscribeRoomMoved(() => void client.invalidateQueries()), [client])
  // The desktop shell holds back updates and restarts while somebody is live.
  useEffect(() => {
    const tellShell = () => getDesktopBridge()?.setLiveSession?.(isLiveSessionPage())
    tellShell()
    return subscribeLiveSession(tellShell)
  }, [])
  return null
}
