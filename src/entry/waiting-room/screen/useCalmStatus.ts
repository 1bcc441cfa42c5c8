import { useEffect, useState } from 'react'
import type { WaitingRoomGuestStatus } from '../guest/judgeAdmission'

/** A link that is back sooner than this is nobody's business. */
const CALM_MS = 2_500

/** The status to show: somebody who waits is not alarmed by a short loss of the link. */
export function useCalmStatus(status: WaitingRoomGuestStatus): WaitingRoomGuestStatus {
  const [shown, setShown] = useState(status)
  const isHiccup = status === 'connecting' && shown !== 'connecting' && shown !== 'idle'
  if (!isHiccup && shown !== status) setShown(status)
  useEffect(() => {
    if (!isHiccup) return undefined
    const timer = setTimeout(() => setShown('connecting'), CALM_MS)
    return () => clearTimeout(timer)
  }, [isHiccup])
  return isHiccup ? shown : status
}
