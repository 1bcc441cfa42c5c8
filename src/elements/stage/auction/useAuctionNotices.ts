/*
 * Works out on each render which notice fits the auction now, and shows it as a toast when it
 * changes while the card is folded. A separate timer warns before the end. Both concern only
 * people who have bid.
 */
import { useEffect, useRef } from 'react'
import type { BidderView } from '@protocol/room/auctions'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import { type AuctionFacts, isLeading } from './auctionFacts'

/** While the card is folded, shows the notices that the host has switched on. */
export function useAuctionNotices(facts: AuctionFacts, standing: BidderView | null, isFolded: boolean) {
  const { notifyOnOutbid, notifyBeforeEnd, notifyBeforeEndTime, notifyOnWin, notifyOnLose } =
    facts.auction.notifications
  const vars = { item: facts.auction.item.name }
  const hasBid = (standing?.own.total_bids ?? 0) > 0
  const hasEnded = facts.isEnded && standing?.isEnded

  function noticeNow(): string {
    if (!hasBid) return ''
    if (hasEnded && standing.hasWon) return notifyOnWin ? translate('You won {item}!', vars) : ''
    if (hasEnded) return notifyOnLose ? translate('The auction of {item} has ended.', vars) : ''
    const isOutbid = facts.isActive && !facts.isSealed && !isLeading(facts, standing)
    return isOutbid && notifyOnOutbid ? translate('You have been outbid on {item}.', vars) : ''
  }
  const notice = noticeNow()
  // Starts with the present notice, so that mounting doesn't announce old news. It is updated even
  // while the card is open, so folding it later doesn't repeat what was on screen.
  const told = useRef(notice)
  useEffect(() => {
    if (notice && notice !== told.current && isFolded) toast(notice)
    told.current = notice
  }, [notice, isFolded])

  const warns = isFolded && hasBid && facts.isActive && notifyBeforeEnd
  // An end at 12:00 with 5 minutes' notice warns at 11:55. With no end time the result is NaN,
  // which fails the `waitMs > 0` test, so no timer starts.
  const warnAtMs = warns ? Date.parse(facts.session?.ends_at ?? '') - notifyBeforeEndTime * 60_000 : 0
  const warning = translate('The auction of {item} ends soon.', vars)
  useEffect(() => {
    // Measured by the server's clock, since the end time comes from there. A moment already past
    // gives no late warning.
    const waitMs = warnAtMs - getServerNow()
    const timer = waitMs > 0 ? setTimeout(() => toast(warning), waitMs) : undefined
    return () => clearTimeout(timer)
  }, [warnAtMs, warning])
}
