import { createLive } from '@/lib/live/Live'
import type { AuctionFacts } from '../auctionFacts'

/** The lots that this person has won here, newest last. Each may leave the stage before it is paid. */
export const wonLots = createLive<readonly AuctionFacts[]>([])

export function noteWonLot(facts: AuctionFacts): void {
  const others = wonLots.get().filter(({ session }) => session?.id !== facts.session?.id)
  wonLots.set([...others, facts])
}
