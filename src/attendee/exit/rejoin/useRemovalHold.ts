import { useMemo } from 'react'
import { MINUTE_MS } from '@protocol/durations'
import { formatTimeOfDay } from '@/lib/time/formats'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { readRemovalHold } from '@/realtime/room/credentials/removalHold'

/** The removal that keeps this tab out of a room; null when nothing is known of one. */
export interface RemovalHold {
  isOver: boolean
  /** The time of day from which the room lets them in again. */
  endsAt: string
}

/**
 * How long somebody whom the host has removed can't come back. The end is rounded up to a whole
 * minute, because the page shows no seconds.
 */
export function useRemovalHold(roomId: string): RemovalHold | null {
  const endMs = useMemo(() => Math.ceil(readRemovalHold(roomId) / MINUTE_MS) * MINUTE_MS, [roomId])
  const isOver = useMinuteBoundaryClock(Date.now).getTime() >= endMs
  if (endMs === 0) return null
  return { isOver, endsAt: formatTimeOfDay(endMs, { english: 'en-US' }) }
}
