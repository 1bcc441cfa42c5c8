import type { CSSProperties } from 'react'
import type { StageElement } from '@protocol/room/records'
import { useLive } from '@/lib/live/useLive'
import { contentRoom } from '@/stage/contentRoom'

/**
 * A contract that is signed together takes most of the stage. Large cards that stood there before step back until it is
 * gone, and keep what was typed; one that a host shows later lies in front, on this level.
 */
export function useCardsOnContract(
  frontLevel: number,
): (cards: readonly StageElement[]) => CSSProperties | undefined {
  const since = useLive(contentRoom, (room) => room.contractSince)
  return (cards) => {
    if (since === null || cards.length === 0) return undefined
    const isLater = cards.some(({ _shownAt = Infinity }) => _shownAt >= since)
    return isLater ? { zIndex: frontLevel } : { display: 'none' }
  }
}
