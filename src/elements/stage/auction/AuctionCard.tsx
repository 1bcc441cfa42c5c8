/*
 * Draws one auction for one person and picks what they may do in it. `AuctionCard` takes the
 * public figures from `facts` and the personal ones from `standing`, and turns both into a
 * sentence, a bid form, host controls and a payment panel. Bids go out through
 * `stage.actions.bid`, while start and end go through `bidding.ask`, whose replies may bring a new
 * standing. Apart from the message of a failed purchase, what the card says about the auction
 * arrives as props, so it follows the room only when its parent renders again.
 */
import { Crown, Play, RotateCcw, Square } from 'lucide-react'
import { useState } from 'react'
import type { BidderView } from '@protocol/room/auctions'
import { onFirstClick } from '@/components/actions/onFirstClick'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useReadPress } from '@/lib/time/useReadPress'
import type { ElementStage } from '../../layer/ElementStage'
import { Step } from '../checkout/panel/stepParts'
import type { AuctionBidding } from './AuctionBidding'
import { type AuctionFacts, isLeading } from './auctionFacts'
import { AuctionFigures, AuctionItemSummary } from './auctionParts'
import { formatAuctionMoney } from './auctionWords'
import { BidForm } from './BidForm'
import { AuctionPaymentStatusPanel } from './payment/AuctionPaymentStatusPanel'

interface AuctionCardProps {
  facts: AuctionFacts
  stage: ElementStage
  bidding: AuctionBidding
  /**
   * Null until the room has answered, and again once it no longer finds the run.
   */
  standing: BidderView | null
  onInitiatePayment: () => void
}

/** Where this person stands, in one sentence; `isGood` when they lead or have won. */
function describeStanding(t: Translate, facts: AuctionFacts, standing: BidderView | null) {
  // A missing standing counts as no bid, like a highest bid of 0.
  const ownBid = standing?.own.highest_bid ?? 0
  // The order decides. A winner's standing may also carry `winnerName`, so `hasWon` comes first,
  // or winners would read their own name as the buyer's. Both come before the run's status, so a
  // named buyer replaces the general "The item is sold."
  if (standing?.hasWon) return { isGood: true, words: t('You won this auction!') }
  if (standing?.winnerName) return { isGood: true, words: t('Sold to {name}', { name: standing.winnerName }) }
  if (facts.isEnded && !facts.isSold) return { words: t('The item was not sold.') }
  if (facts.isEnded) return { words: t('The item is sold.') }
  if (!facts.isActive) return { words: t('Bidding opens when the host starts the auction.') }
  // Somebody who has not bid in a running auction gets no sentence, since they cannot have been
  // outbid.
  if (ownBid === 0) return null
  // A sealed auction returns before `isLeading` is asked, so this sentence does not give away who
  // leads.
  if (facts.isSealed)
    return { words: t('Your sealed bid is {amount}.', { amount: formatAuctionMoney(ownBid) }) }
  return isLeading(facts, standing)
    ? { isGood: true, words: t('You are the highest bidder') }
    : { words: t('You have been outbid') }
}

function LatestBids({ facts, ownPaddle }: { facts: AuctionFacts; ownPaddle?: number }) {
  const t = useTranslation()
  if (facts.latestBids.length === 0 || facts.isEnded) return null
  // The first entry alone keeps the full colour, so this relies on the order of `latestBids`.
  // Until this person has a number, `ownPaddle` is undefined and no numbered bid is shown as
  // theirs.
  return (
    <ol aria-label={t('Latest bids')} className="flex flex-col gap-1.5 px-4 text-sm tabular-nums">
      {facts.latestBids.map(({ bid_number, paddle, amount }, index) => (
        <li key={bid_number} className={cn('flex justify-between', index > 0 && 'text-muted-foreground')}>
          <span>{paddle === ownPaddle ? t('You') : t('Bidder {number}', { number: paddle })}</span>
          <span className="font-medium">{formatAuctionMoney(amount)}</span>
        </li>
      ))}
    </ol>
  )
}

/** What the host's button does next. */
function nextStep({ status, isActive, isEnded }: AuctionFacts) {
  // Reads `isActive` first, like the choice of action in `HostControls`. The two must agree, or
  // the label would promise something other than what the press runs.
  if (isActive) return { Icon: Square, label: text('End auction') }
  if (isEnded) return { Icon: RotateCcw, label: text('Start again') }
  return { Icon: Play, label: status === 'paused' ? text('Resume auction') : text('Start auction') }
}

/** Start, resume and end, for those who run the room. */
function HostControls({
  facts,
  bidding,
  standing,
  stage,
}: Pick<AuctionCardProps, 'facts' | 'bidding' | 'standing' | 'stage'>) {
  const t = useTranslation()
  const { session, isActive, isEnded, isSold } = facts
  async function startAuction() {
    // Used only if the run itself is not sold. Without an earlier sale this picks the unpaid
    // wording, but then the question is either not asked or takes the text for a sold item.
    const aboutEarlierSale =
      standing?.earlierSale === 'paid'
        ? text('The last winner has paid for this one. Start again only if you have another to sell.')
        : text(
            'The last winner has not paid yet, and no longer can once you start. To sell one more of these, give it another name first.',
          )
    const question = {
      title: text('Start this auction again?'),
      description: isSold
        ? text(
            'The last winner and their payment will no longer be shown here. If they have not paid yet, they no longer can.',
          )
        : aboutEarlierSale,
      confirmLabel: text('Start again'),
      cancelLabel: text('Cancel'),
      tone: 'warning',
      icon: 'warning',
    } as const
    // Asks only when there is a sale to lose sight of; otherwise the start goes straight to the
    // room. Cancelling returns without an error, so no alert appears.
    if ((isSold || standing?.earlierSale) && !(await confirmDialog(question))) return
    // `ask` never rejects, so a refusal or a missing answer has to be thrown here for `useAction`
    // to show it.
    if (!(await bidding.ask('auction:start', {})).ok)
      throw new Error(text('The auction could not be started.'))
  }
  async function endAuction() {
    const question = {
      title: text('End this auction now?'),
      description: text('Bidding closes for everybody, and no higher bid can come in.'),
      confirmLabel: text('End auction'),
      cancelLabel: text('Cancel'),
      icon: 'warning',
    } as const
    if (!(await confirmDialog(question))) return
    if (!(await bidding.ask('auction:end', {})).ok) throw new Error(text('The auction could not be ended.'))
  }
  const { run, isBusy, error } = useAction(isActive ? endAuction : startAuction, { showsErrorInPlace: true })
  // The time may run out just as the host presses "End": the button then starts a new run.
  const press = useReadPress(isActive ? 'end' : 'start', isBusy)
  if (!session)
    return <p className="text-center text-sm text-muted-foreground">{t('Go live to start the auction.')}</p>
  const { Icon, label } = nextStep(facts)
  return (
    <>
      {error && <Alert>{error}</Alert>}
      {stage.isWatched && !isActive && !isEnded && (
        <p className="text-center text-sm text-muted-foreground">
          {t('Whoever is in the room can bid. Those who watch from the audience page only follow along.')}
        </p>
      )}
      <Button
        variant={isEnded ? 'ghost' : 'default'}
        disabled={isBusy}
        onClick={onFirstClick(() => press(run))}
      >
        <Icon aria-hidden />
        {t(label)}
      </Button>
    </>
  )
}

const purchaseFaultOf = (reason?: string) =>
  reason === 'blocked'
    ? text('You do not have permission to use Buy Now')
    : text('Failed to complete purchase')

/** The auction itself: the item, its figures, and what this person can do now. */
export function AuctionCard({ facts, stage, bidding, standing, onInitiatePayment }: AuctionCardProps) {
  const t = useTranslation()
  // Kept here and not in `BidForm`, which goes away when the auction stops being active: the
  // message outlasts it.
  const [purchaseFault, setPurchaseFault] = useState('')
  const { bid } = stage.actions
  // Only the host gets the list of bidders. People who help to run the room bid like all others.
  const isHelper = standing !== null && standing.bidders === undefined
  // While the standing is null, nobody counts as a helper, so a host has their buttons before the
  // room answers.
  const isHost = stage.view === 'host' && !isHelper
  const own = describeStanding(t, facts, standing)
  // The status line and the form must stay direct neighbours, as the `sideways:` class looks for
  // an alert in the very next form. A host gets the sentence only while the run is active or
  // ended, since "Bidding opens when the host starts the auction." speaks to the others. Each bid
  // carries the id of the run on screen.
  const footer = (
    <>
      {purchaseFault && !standing?.hasWon && (
        <Alert onDismiss={() => setPurchaseFault('')}>{t(purchaseFault)}</Alert>
      )}
      {own && (facts.isActive || facts.isEnded || !isHost) && (
        <p
          role="status"
          className={cn(
            'flex items-center justify-center gap-2 text-center text-sm font-medium wrap-anywhere',
            // When a bid is refused, the alert replaces this line: price and time need the room.
            'sideways:has-[+form_[role=alert]]:hidden',
            own.isGood ? 'text-success' : 'text-muted-foreground',
          )}
        >
          {own.isGood && <Crown aria-hidden className="size-4 shrink-0" />}
          {own.words}
        </p>
      )}
      {facts.isActive && bid && (
        <BidForm
          {...{ facts, bidding, standing, isHost }}
          onPlaceBid={(amount) => bid(amount, facts.session?.id)}
          onPurchaseFailed={(reason) => setPurchaseFault(purchaseFaultOf(reason))}
        />
      )}
      {isHost && <HostControls {...{ facts, bidding, standing, stage }} />}
    </>
  )
  // The payment panel comes last in the markup; on a low screen only its CSS order moves it up.
  return (
    <Step footer={footer}>
      <AuctionItemSummary item={facts.auction.item} />
      <AuctionFigures facts={facts} showsBidders={facts.auction.branding.showParticipantCount} />
      <LatestBids facts={facts} ownPaddle={standing?.own.paddle} />
      {facts.isActive && (
        <p className="px-4 text-xs text-muted-foreground">{t('Bidding also closes if the session ends.')}</p>
      )}
      {standing?.winnerName && (
        // A phone held sideways shows only the first part, and a winner has to see the payment.
        <div className="[@media(max-height:479px)]:-order-[10000]">
          <AuctionPaymentStatusPanel
            {...{ bidding, standing, isHost }}
            onInitiatePayment={standing.hasWon ? onInitiatePayment : undefined}
          />
        </div>
      )}
    </Step>
  )
}
