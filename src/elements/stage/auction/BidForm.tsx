import { Check, Gavel, Zap } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { AuctionBidResult, BidderView } from '@protocol/room/auctions'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, useTranslation } from '@/lib/language/translate'
import {
  bidStepCents,
  centsOf,
  checkBidEligibility,
  hasAuctionPermission,
  isBuyNowOffered,
  USUAL_BIDDER_TERMS,
} from '../../records/auction/bidding'
import { AmountField } from '../../selling/AmountField'
import type { AuctionBidding } from './AuctionBidding'
import { type AuctionFacts, isLeading } from './auctionFacts'
import { formatAuctionMoney, formatBidError, isRefused } from './auctionWords'

const SUCCESS_MS = 2_000
/** A press that comes sooner after a change of price was meant for the old price. */
const READING_MS = 400

interface BidFormProps {
  facts: AuctionFacts
  bidding: AuctionBidding
  standing: BidderView | null
  isHost: boolean
  onPlaceBid: (amount: number) => Promise<AuctionBidResult>
  /** The form goes when the auction ends, so the card says why a purchase failed. */
  onPurchaseFailed: (reason?: string) => void
}

/** The bid field with its button, and "Buy now". One bid or purchase is under way at a time. */
export function BidForm({ facts, bidding, standing, isHost, onPlaceBid, onPurchaseFailed }: BidFormProps) {
  const t = useTranslation()
  const { auction, minimum, isSealed, highestCents } = facts
  /** Until something is typed, the field follows the minimum. */
  const [typed, setTyped] = useState<number | null>(null)
  const [refusal, setRefusal] = useState<AuctionBidResult | null>(null)
  const [placed, setPlaced] = useState<AuctionBidResult | null>(null)
  useEffect(() => {
    const timer = placed ? setTimeout(() => setPlaced(null), SUCCESS_MS) : undefined
    return () => clearTimeout(timer)
  }, [placed])

  /** Null at first: who presses as soon as the form appears means what was there before. */
  const [seenMinimum, setSeenMinimum] = useState<number | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setSeenMinimum(minimum), READING_MS)
    return () => clearTimeout(timer)
  }, [minimum])

  const amount = typed ?? minimum
  const hasJustCome = seenMinimum === null && typed === null
  const bidder = { ...USUAL_BIDDER_TERMS, ...standing?.own, isHost }
  const leads = isLeading(facts, standing)
  // Without a reason the bid may have been accepted. It was, if this person now leads.
  const wasAccepted = leads && refusal !== null && !isRefused(refusal)
  const shownRefusal = wasAccepted ? null : refusal

  /** Refuses what the page itself knows to be invalid. The room checks each bid again. */
  function checkBid(): AuctionBidResult | null {
    const eligibility = checkBidEligibility(bidder, standing?.own.total_bids ?? 0, amount)
    if (!eligibility.allowed) return { accepted: false, ...eligibility }
    if (centsOf(amount) < centsOf(minimum)) return { accepted: false, reason: 'minimum', amount: minimum }
    if (leads) return { accepted: false, reason: 'already_leading' }
    // The price rose just before the press, so the person meant to bid the old one.
    const isUnread = typed === null && centsOf(seenMinimum ?? minimum) < centsOf(minimum)
    return isUnread ? { accepted: false, reason: 'outbid', amount: minimum } : null
  }

  async function placeAuctionBid() {
    const result = checkBid() ?? (await onPlaceBid(amount))
    bidding.noteBid(result)
    if (!result.accepted) return setRefusal(result)
    const cents = centsOf(result.amount || amount)
    setTyped(isSealed ? (cents + bidStepCents(auction, cents)) / 100 : null)
    setPlaced(result)
  }

  async function buyAuctionNow() {
    const price = formatAuctionMoney(auction.buy_now_price)
    const question = {
      title: t('Buy {item} for {amount}?', { item: auction.item.name, amount: price }),
      description: text('You buy it at once, and the auction ends for everybody.'),
      badge: text('Buy now'),
      confirmLabel: text('Buy now'),
      cancelLabel: text('Cancel'),
      tone: 'primary',
      icon: 'product',
    } as const
    if (!(await confirmDialog(question))) return
    const { buy_now_price: amount, item } = auction
    const { ok, reason } = await bidding.ask('auction:buy-now', { amount: amount ?? 0, item: item.name })
    if (!ok) onPurchaseFailed(reason)
  }

  const { run, isBusy } = useAction((work: () => Promise<void>) => {
    setRefusal(null)
    return work()
  })

  if (!hasAuctionPermission(bidder, 'can_place_bid'))
    return (
      <p className="text-center text-sm text-muted-foreground">{t('You do not have permission to bid')}</p>
    )
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions -- it only stops a key that is held
    <form
      noValidate
      className="flex flex-col gap-2.5"
      // A held Enter key would bid again: the field of a sealed auction then holds a higher bid.
      onKeyDown={(event) => event.key === 'Enter' && event.repeat && event.preventDefault()}
      onSubmit={(event) => {
        event.preventDefault()
        if (!hasJustCome && (!isSealed || !placed)) void run(placeAuctionBid)
      }}
    >
      {shownRefusal && <Alert className="sideways:py-1.5">{formatBidError(t, shownRefusal)}</Alert>}
      <div className="flex items-end gap-2">
        <AmountField
          label={t('Your bid')}
          className="flex-1"
          currency="USD"
          value={amount}
          onChange={(value) => setTyped(value || 0)}
        />
        <Button
          type="submit"
          variant={isHost ? 'outline' : 'default'}
          className="min-w-32"
          aria-busy={isBusy}
          aria-disabled={isBusy || hasJustCome}
          // A double click would bid twice: the field of a sealed auction then holds a higher bid.
          onClick={(event) => event.detail > 1 && event.preventDefault()}
        >
          {placed ? <Check aria-hidden /> : <Gavel aria-hidden />}
          {placed ? t('Bid placed') : t('Place bid')}
        </Button>
      </div>
      {isBuyNowOffered(auction, highestCents) && (
        <Button
          type="button"
          variant="outline"
          disabled={isBusy}
          onClick={onFirstClick(() => run(buyAuctionNow))}
        >
          <Zap aria-hidden />
          {t('Buy now for {amount}', { amount: formatAuctionMoney(auction.buy_now_price) })}
        </Button>
      )}
    </form>
  )
}
