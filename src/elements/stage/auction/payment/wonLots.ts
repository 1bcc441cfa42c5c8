import type { WonLot } from '@protocol/room/auctions'
import { createLive } from '@/lib/live/Live'
import type { AuctionFacts } from '../auctionFacts'

/** What this person won here and has not paid yet, newest last, also after it left the stage. */
export const wonLots = createLive<readonly WonLot[]>([])

export const wonLotOf = ({ session, auction: { item }, price }: AuctionFacts): WonLot => ({
  sessionId: session?.id ?? '',
  item: item.name,
  price,
  needsAddress: item.shippingRequired,
})

export function noteWonLots(lots: readonly WonLot[]): void {
  const isNew = ({ sessionId }: WonLot) => lots.every((lot) => lot.sessionId !== sessionId)
  wonLots.set([...wonLots.get().filter(isNew), ...lots])
}
