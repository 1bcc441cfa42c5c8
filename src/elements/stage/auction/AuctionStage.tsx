/*
 * Shows an auction on the stage as one panel with three views: the bidding card, a list of bidders
 * for the host, or just the folded header. The element is first turned into facts, which hold what
 * everybody in the room can know, and the session id among them keys the inner component. One
 * bidding object per mounted run supplies the standing, which is what is known about this person:
 * their own terms, a win, a payment. Facts and standing then flow together into the card and the
 * notices, and they decide what the header shows and when a won lot is noted.
 */
import { ArrowLeft, ChevronDown, ChevronUp, Gavel, Users, X } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { ElementRendererProps } from '../../layer/ElementStage'
import { StageInsets } from '../../layer/StageInsets'
import { useHeldElement } from '../../layer/useHeldElement'
import { AuctionBidding } from './AuctionBidding'
import { AuctionCard } from './AuctionCard'
import { type AuctionFacts, auctionFacts } from './auctionFacts'
import { AuctionCountdown, AuctionStatusPill } from './auctionParts'
import { auctionTheme } from './auctionTheme'
import { formatAuctionMoney } from './auctionWords'
import { AuctionParticipantsPanel } from './bidders/AuctionParticipantsPanel'
import { AuctionPaymentRequestModal } from './payment/AuctionPaymentRequestModal'
import { PaymentStatusChip } from './payment/AuctionPaymentStatusPanel'
import { noteWonLots, wonLotOf } from './payment/wonLots'
import { useAuctionNotices } from './useAuctionNotices'

/**
 * The view 'bidders' is a wish, not a guarantee: until the standing carries a list of bidders, the
 * panel goes on showing the card.
 */
type View = 'card' | 'bidders' | 'folded'

/**
 * Holds all state that belongs to one session: the bidding object, the chosen view and whether the
 * payment window is open. None of it is reset by hand, because a new session id mounts a new copy
 * of this component. The payment window is rendered beside the views and not inside one, so
 * folding the card or opening the bidder list leaves it open.
 */
function AuctionRun({ element, facts, stage, onClose }: ElementRendererProps & { facts: AuctionFacts }) {
  const t = useTranslation()
  // Built in a state initializer so that every render of this mount shares one object. The
  // initializer runs once and would miss a later session id, which is why the component has to be
  // keyed by that id.
  const [bidding] = useState(() => new AuctionBidding(facts.session?.id ?? ''))
  const standing = useLive(bidding.standing)
  const [view, setView] = useState<View>('card')
  const [isPaying, setPaying] = useState(false)
  // The next lot often follows within seconds.
  useHeldElement(element.id, isPaying)
  // Without a session, as in a preview, there is no link. Nothing is followed then, and the header
  // leaves out the buttons for bidders and folding.
  const link = facts.session ? stage.actions.auction : undefined
  // Winner and payment are known only after the end, so each change of status asks again.
  useEffect(() => link && bidding.follow(link), [bidding, link, facts.status])
  useAuctionNotices(facts, standing, view === 'folded')
  // A standing that is still missing counts as not won. The strict comparison gives a plain
  // boolean, so the effect below does not run again just because a new standing object arrived.
  const hasWon = standing?.hasWon === true
  useEffect(() => {
    // The facts are a dependency too, so after a win each new facts object notes the same lot
    // again, with its latest values.
    if (hasWon) noteWonLots([wonLotOf(facts)])
  }, [hasWon, facts])

  const theme = auctionTheme(facts)
  const isHost = stage.view === 'host'
  // Folding leaves the header alone. While the auction is active, the price and the time left move
  // into it, and once the standing has a payment, its chip takes the place of the status pill.
  const isFolded = view === 'folded'
  // Pressing the button of the open view leads back to the card, not to the view before it. From
  // 'bidders', toggle('folded') folds the panel, and a second toggle('folded') opens 'card'.
  const toggle = (other: View) => setView(view === other ? 'card' : other)
  return (
    <section
      aria-label={t('Auction: {name}', { name: facts.auction.name })}
      style={theme.style}
      className={cn(
        theme.name,
        'pointer-events-auto flex max-h-full w-full flex-col self-end justify-self-end overflow-hidden rounded-2xl border bg-background text-foreground shadow-float motion-safe:animate-rise @xl:max-w-96',
        stage.view === 'preview' ? 'self-center justify-self-center' : !isFolded && '@xl:self-center',
      )}
    >
      {/* With its keyboard open, a phone held sideways has room only for the bid. */}
      <header
        className={cn(
          'flex items-center gap-2 pt-3 pr-2 pl-4',
          isFolded ? 'pb-3' : '[@media(max-height:279px)]:hidden',
        )}
      >
        <span className="grid size-9 shrink-0 place-items-center rounded-xl bg-primary text-primary-foreground">
          <Gavel aria-hidden className="size-4.5" />
        </span>
        <div className="ml-1 min-w-0 flex-1">
          <h2 className="truncate font-semibold tracking-tight">{facts.auction.name}</h2>
          {isFolded && facts.isActive && (
            <p className="flex gap-2 text-xs text-muted-foreground tabular-nums">
              {facts.isSealed ? t('Sealed') : formatAuctionMoney(facts.price)}
              <AuctionCountdown facts={facts} />
            </p>
          )}
        </div>
        {isFolded && standing?.payment ? (
          <PaymentStatusChip payment={standing.payment} />
        ) : (
          <AuctionStatusPill facts={facts} />
        )}
        <div className="flex min-w-2">
          {isHost && link && !isFolded && (
            <Button
              variant="ghost"
              size="icon"
              aria-label={view === 'bidders' ? t('Back') : t('Bidders')}
              onClick={() => toggle('bidders')}
            >
              {view === 'bidders' ? <ArrowLeft aria-hidden /> : <Users aria-hidden />}
            </Button>
          )}
          {/* Guests fold the card and never lose it: a winner still has to pay in it. */}
          {link && (
            <Button
              variant="ghost"
              size="icon"
              aria-label={isFolded ? t('Show auction') : t('Minimize auction')}
              onClick={() => toggle('folded')}
            >
              {isFolded ? <ChevronUp aria-hidden /> : <ChevronDown aria-hidden />}
            </Button>
          )}
          {isHost && onClose && (
            <Button variant="ghost" size="icon" aria-label={t('Close auction')} onClick={onClose}>
              <X aria-hidden />
            </Button>
          )}
        </div>
      </header>
      {view === 'bidders' && standing?.bidders ? (
        <AuctionParticipantsPanel
          bidding={bidding}
          participants={standing.bidders}
          ownId={standing.own.user_id}
          onSendMessage={stage.actions.messagePerson}
        />
      ) : (
        !isFolded && (
          <AuctionCard {...{ facts, stage, bidding, standing }} onInitiatePayment={() => setPaying(true)} />
        )
      )}
      {isPaying && standing && (
        <AuctionPaymentRequestModal
          {...{ bidding, standing }}
          lot={wonLotOf(facts)}
          email={stage.person?.email ?? ''}
          onClose={() => setPaying(false)}
        />
      )}
    </section>
  )
}

/** An auction on stage. Each run starts with a fresh card. */
export default function AuctionStage(props: ElementRendererProps) {
  // Memoized so that the facts keep their identity while the element stays the same. Effects that
  // depend on them would otherwise run after every render.
  const facts = useMemo(() => auctionFacts(props.element), [props.element])
  return (
    <StageInsets className="max-sm:p-2">
      <AuctionRun key={facts.session?.id} {...props} facts={facts} />
    </StageInsets>
  )
}
