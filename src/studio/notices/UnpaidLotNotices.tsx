import { Gavel } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import type { WonLot } from '@protocol/room/auctions'
import { Button } from '@/components/ui/Button'
import { auctionLink } from '@/elements/layer/roomStageActions'
import { auctionSessionIn } from '@/elements/records/auction/bidding'
import { AuctionBidding } from '@/elements/stage/auction/AuctionBidding'
import { AuctionPaymentRequestModal } from '@/elements/stage/auction/payment/AuctionPaymentRequestModal'
import { noteWonLots, wonLots } from '@/elements/stage/auction/payment/wonLots'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatMoney } from '@/lib/money'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'

function UnpaidLot({ lot }: { lot: WonLot }) {
  const t = useTranslation()
  const { room, entry } = useStudio()
  const [bidding] = useState(() => new AuctionBidding(lot.sessionId))
  const [isPaying, setPaying] = useState(false)
  const standing = useLive(bidding.standing)
  const { socket, meetingId } = useLive(room, (held) => ({ socket: held.socket, meetingId: held.meetingId }))
  const link = useMemo(() => auctionLink({ socket, meetingId }), [socket, meetingId])
  useEffect(() => bidding.follow(link), [bidding, link])

  if (!standing?.hasWon) return null
  const { payment } = standing
  // Without a payment page, the host tells a winner who has left an address how to pay.
  const isOwed = !payment || (payment.status === 'pending' && payment.payment_method_type === 'card')
  return (
    <>
      {isOwed && (
        <StudioNotice
          icon={Gavel}
          title={t('You won {item}!', { item: lot.item })}
          message={formatMoney(lot.price)}
        >
          <Button size="sm" onClick={() => setPaying(true)}>
            {t('Pay Now')}
          </Button>
        </StudioNotice>
      )}
      {isPaying && (
        <AuctionPaymentRequestModal
          {...{ lot, bidding, standing }}
          email={entry.get().email ?? ''}
          onClose={() => setPaying(false)}
        />
      )}
    </>
  )
}

/**
 * Lets the winner of an auction pay when its lot is no longer on stage. The next lot often follows
 * within seconds.
 */
export default function UnpaidLotNotices() {
  const { room } = useStudio()
  const won = useLive(wonLots)
  const shownIds = useLive(room, ({ activeElements }) =>
    activeElements.flatMap(({ data }) => auctionSessionIn(data)?.id ?? []),
  )
  const { socket, meetingId } = useLive(room, (held) => ({ socket: held.socket, meetingId: held.meetingId }))
  useEffect(() => () => wonLots.set([]), [])
  // Asks the room for the lots that this person has won, because a reload forgets them. Phones
  // reload on the way back from a payment page.
  useEffect(() => {
    const request = emitRoomRequest(socket, 'auction:won-lots', { meetingId: meetingId ?? '' })
    void request.then(({ lots = [] }) => noteWonLots(lots))
  }, [socket, meetingId])
  return won.map((lot) => !shownIds.includes(lot.sessionId) && <UnpaidLot key={lot.sessionId} lot={lot} />)
}
