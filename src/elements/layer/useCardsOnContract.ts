import type { CSSProperties } from 'react'
import type { StageElement } from '@protocol/room/records'
import { useLive } from '@/lib/live/useLive'
import { contentRoom } from '@/stage/contentRoom'
import { auctionSessionIn } from '../records/auction/bidding'

/**
 * A contract that is signed together takes most of the stage. Large cards that were there before
 * are hidden until it is gone, and keep what was typed. Cards that a host shows later stand in
 * front of it, on `frontLevel`. So does a running auction, or nobody could bid.
 */
export function useCardsOnContract(
  frontLevel: number,
): (cards: readonly StageElement[]) => CSSProperties | undefined {
  const since = useLive(contentRoom, (room) => room.contractSince)
  return (cards) => {
    if (since === null || cards.length === 0) return undefined
    const isNewer = ({ _shownAt }: StageElement) => _shownAt === undefined || _shownAt >= since
    const isRunningAuction = ({ data }: StageElement) => auctionSessionIn(data)?.status === 'active'
    const isInFront = cards.some((card) => isNewer(card) || isRunningAuction(card))
    return isInFront ? { zIndex: frontLevel } : { display: 'none' }
  }
}
