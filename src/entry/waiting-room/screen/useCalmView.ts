import { useEffect, useState } from 'react'
import type { GuestState } from '../guest/GuestConnection'
import { isWaitingOver, type WaitingRoomGuestStatus } from '../guest/judgeAdmission'

/** Guests don't hear of a connection that is back sooner than this. */
const CALM_MS = 2_500

export interface CalmView {
  /** What to show: somebody who waits is not alarmed by a short loss of the connection. */
  status: WaitingRoomGuestStatus
  /** The last state before the connection was lost, however long ago that was. */
  settled: WaitingRoomGuestStatus
  isHostHere: boolean
}

/** Whether the connection has been lost for so long that the guest should know. */
function useIsLong(isAway: boolean): boolean {
  const [isLong, setLong] = useState(false)
  useEffect(() => {
    if (!isAway) return undefined
    const timer = setTimeout(() => setLong(true), CALM_MS)
    return () => {
      clearTimeout(timer)
      setLong(false)
    }
  }, [isAway])
  return isLong
}

/** The view shows `expected` until the waiting room has answered for the first time. */
export function useCalmView(
  { status, hostOnline }: Pick<GuestState, 'status' | 'hostOnline'>,
  expected: WaitingRoomGuestStatus = 'idle',
): CalmView {
  const [settled, setSettled] = useState(expected)
  const [wasHostHere, setHostHere] = useState(false)
  const isAway = status === 'connecting' || status === 'idle'
  if (!isAway && settled !== status) setSettled(status)
  if (hostOnline !== null && wasHostHere !== hostOnline) setHostHere(hostOnline)

  const isLong = useIsLong(isAway)
  const isHiccup = isAway && !isLong && settled !== 'idle' && !isWaitingOver(settled)
  const shown = isHiccup ? settled : status
  const isHostHere = wasHostHere && shown !== 'connecting' && shown !== 'waiting-for-session'
  return { status: shown, settled, isHostHere }
}
