import { Gavel } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { auctionLink } from '@/elements/layer/roomStageActions'
import { auctionSessionIn } from '@/elements/records/auction/bidding'
import { AuctionDesk } from '@/elements/stage/auction/AuctionDesk'
import type { AuctionFacts } from '@/elements/stage/auction/auctionFacts'
import { AuctionPaymentRequestModal } from '@/elements/stage/auction/payment/AuctionPaymentRequestModal'
import { wonLots } from '@/elements/stage/auction/payment/wonLots'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { formatMoney } from '@/lib/money'
import { StudioNotice } from '../controls/StudioNotice'
import { useStudio } from '../state/useStudio'

function UnpaidLot({ facts }: { facts: AuctionFacts }) {
  const t = useTranslation()
  const { room, entry } = useStudio()
  const [desk] = useState(() => new AuctionDesk(facts.session?.id ?? ''))
  const [isPaying, setPaying] = useState(false)
  const standing = useLive(desk.standing)
  const { socket, meetingId } = useLive(room, (held) => ({ socket: held.socket, meetingId: held.meetingId }))
  const link = useMemo(() => auctionLink({ socket, meetingId }), [socket, meetingId])
  useEffect(() => desk.follow(link), [desk, link])

  if (!standing?.hasWon) return null
  const { payment } = standing
  // Without a payment page, the host tells a winner who has left an address how to pay.
  const isOwed = !payment || (payment.status === 'pending' && payment.payment_method_type === 'card')
  return (
    <>
      {isOwed && (
        <StudioNotice
          icon={Gavel}
          title={t('You won {item}!', { item: facts.auction.item.name })}
          message={formatMoney(facts.price)}
        >
          <Button size="sm" onClick={() => setPaying(true)}>
            {t('Pay Now')}
          </Button>
        </StudioNotice>
      )}
      {isPaying && (
        <AuctionPaymentRequestModal
          {...{ facts, desk, standing }}
          email={entry.get().email ?? ''}
          onClose={() => setPaying(false)}
        />
      )}
    </>
  )
}

/** Lets a winner pay whose lot has left the stage: the next one takes its place within moments. */
export default function UnpaidLotNotices() {
  const { room } = useStudio()
  const won = useLive(wonLots)
  const shownIds = useLive(room, ({ activeElements }) =>
    activeElements.flatMap(({ data }) => auctionSessionIn(data)?.id ?? []),
  )
  useEffect(() => () => wonLots.set([]), [])
  return won.map((facts) => {
    const { id = '' } = facts.session ?? {}
    return !shownIds.includes(id) && <UnpaidLot key={id} facts={facts} />
  })
}
