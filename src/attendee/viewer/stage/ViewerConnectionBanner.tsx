import { useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { useHasLasted } from '@/lib/time/useHasLasted'
import { useRealtimeSession } from '@/realtime/engine/useRealtimeSession'
import { useViewerSession } from '../useViewerSession'
import { chooseBanner, isDegraded, RECONNECTING_STRIP_DELAY_MS, UNSTABLE_CONNECTION_MS } from './chooseBanner'
import { ConnectionBanner } from './ConnectionBanner'

const JOIN_TIMEOUT_MS = 25_000

/** Tells an attendee in the media channel what is happening when the connection fails. */
export function ViewerConnectionBanner() {
  const connection = useRealtimeSession(
    ({ joined, connectionState, isConnectionRecovering, mediaConnectionLost, error }) => ({
      joined,
      connectionState,
      isConnectionRecovering,
      mediaConnectionLost,
      error,
    }),
  )
  const isInTrouble = isDegraded(connection)
  const hasLastedAWhile = useHasLasted(isInTrouble, RECONNECTING_STRIP_DELAY_MS)
  const hasLastedLong = useHasLasted(isInTrouble, UNSTABLE_CONNECTION_MS)
  const hasJoinTimedOut = useHasLasted(!connection.joined, JOIN_TIMEOUT_MS)

  // The reason of a wait is told until the picture is back, not only until the token has come.
  const presentWait = useLive(useViewerSession().state, ({ tokenWait }) => tokenWait)
  const [lastWait, setLastWait] = useState(presentWait)
  const tokenWait = presentWait ?? (isInTrouble ? lastWait : null)
  if (tokenWait !== lastWait) setLastWait(tokenWait)

  const degradedBriefly = hasLastedAWhile ? 'a-while' : 'not-long'
  const degradedFor = hasLastedLong ? 'long' : degradedBriefly
  const banner = chooseBanner({ ...connection, degradedFor, hasJoinTimedOut, tokenWait })
  return banner && <ConnectionBanner banner={banner} />
}
