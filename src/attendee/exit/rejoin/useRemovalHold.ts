import { useMemo } from 'react'
import { formatTimeOfDay } from '@/lib/time/formats'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { readRemovalHold } from '@/realtime/room/credentials/removalHold'

const MINUTE_MS = 60_000

/** The removal that keeps this tab out of a room; null when nothing is known of one. */
export interface RemovalHold {
  isOver: boolean
  /** The time of day from which the room lets them in again. */
  endsAt: string
}

/** Follows the time for which the host's removal shuts a room's door. It ends with a whole minute, as it is told. */
export function useRemovalHold(roomId: string): RemovalHold | null {
  const endMs = useMemo(() => Math.ceil(readRemovalHold(roomId) / MINUTE_MS) * MINUTE_MS, [roomId])
  const isOver = useMinuteBoundaryClock().getTime() >= endMs
  if (endMs === 0) return null
  return { isOver, endsAt: formatTimeOfDay(endMs, { english: 'en-US' }) }
}
