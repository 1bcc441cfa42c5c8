import type { StageElement } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { auctionFacts } from './auctionFacts'

const LONG_ENOUGH_MS = 20_000

/** Tells the host whose lot leaves the stage while people bid that nobody has won it: they may have said "Sold!" aloud. */
export function tellOfPausedLot(left: StageElement | undefined): void {
  if (left?.type !== 'auction') return
  const { isActive, session, auction } = auctionFacts(left)
  if (!isActive || !session?.total_bids) return
  const { name: item } = auction.item
  toast.warning(
    translate('{item} is paused and not sold. Put it back on stage to go on, or to end its auction.', {
      item,
    }),
    { duration: LONG_ENOUGH_MS },
  )
}
