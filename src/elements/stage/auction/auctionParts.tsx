/*
 * Display pieces for an auction: a status pill, a summary of the item, a countdown and a box of
 * figures. They take their data as props, mostly the facts derived from the element, and send
 * nothing back. The figures embed the countdown, which is the one piece that renders itself again
 * as time passes; the others change when their props do or when a picture fails to load. While a
 * silent auction runs, the facts call it sealed, and the figures then replace price and counts
 * with placeholders.
 */
import { Gavel } from 'lucide-react'
import { useEffect, useReducer, useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { safeLink } from '@/lib/safety/safeLink'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import type { AuctionItem } from '../../records/auction/auction'
import type { AuctionFacts } from './auctionFacts'
import { formatAuctionCountdown, formatAuctionMoney } from './auctionWords'

/**
 * The limit itself is not urgent: 60 seconds left still look normal, and 59 turn red.
 */
const URGENT_SECONDS = 60

/**
 * Statuses without an entry, such as 'scheduled', read as "Not started". The labels are translated
 * at render, so this table must hold the untranslated texts.
 */
const AUCTION_STATUS_LABELS: Partial<Record<string, string>> = {
  active: text('Live'),
  paused: text('Paused'),
  ended: text('Ended'),
  completed: text('Ended'),
}

export function AuctionStatusPill({ facts: { status, isActive, isEnded } }: { facts: AuctionFacts }) {
  const t = useTranslation()
  // Applies to whatever is not active: an auction that is over gets the outline, while a paused or
  // scheduled one gets the warning look.
  const restingLook = isEnded ? 'outline' : 'warning'
  return (
    <Badge variant={isActive ? 'success' : restingLook}>
      {isActive && (
        <span aria-hidden className="size-1.5 rounded-full bg-current motion-safe:animate-pulse" />
      )}
      {t(AUCTION_STATUS_LABELS[status] ?? text('Not started'))}
    </Badge>
  )
}

/** The item's picture beside its name, description and estimated value. */
export function AuctionItemSummary({ item }: { item: AuctionItem }) {
  const t = useTranslation()
  // An item without pictures passes undefined here. Any empty result leads to the gavel icon
  // instead of an image.
  const picture = safeLink(item.images[0])
  // Remembers the address that failed, not just that something failed. When the item gets a
  // different picture, the two no longer match and the new one is tried without a reset.
  const [failed, setFailed] = useState<string | null>(null)
  return (
    <div className="flex gap-3.5">
      <span className="grid size-22 shrink-0 place-items-center overflow-hidden rounded-xl bg-primary/15 text-primary">
        {picture && picture !== failed ? (
          <img
            src={picture}
            alt={item.name || t('Auction item')}
            className="size-22 object-cover"
            onError={() => setFailed(picture)}
          />
        ) : (
          <Gavel aria-hidden className="size-8" />
        )}
      </span>
      <div className="flex min-w-0 flex-col justify-center gap-1 wrap-anywhere">
        <h3 className="line-clamp-2 leading-snug font-semibold">{item.name}</h3>
        {item.description && (
          <p className="max-h-20 overflow-y-auto text-sm whitespace-pre-line text-muted-foreground">
            {item.description}
          </p>
        )}
        {item.estimatedValue > 0 && (
          <p className="text-xs text-muted-foreground">
            {t('Est. value {amount}', { amount: formatAuctionMoney(item.estimatedValue) })}
          </p>
        )}
      </div>
    </div>
  )
}

/** The time left, by the server's clock. It ticks only while the auction runs. */
export function AuctionCountdown({ facts: { isActive, session } }: { facts: AuctionFacts }) {
  // The count itself is never read; raising it only forces a render. The time is worked out afresh
  // from the server's clock each time, so late or skipped ticks cannot add up to an error.
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0)
  useEffect(() => {
    // When the auction pauses or ends, the cleanup of the previous run has already stopped the old
    // interval, and no new one starts.
    if (!isActive) return undefined
    const clock = setInterval(tick, 1_000)
    return () => clearInterval(clock)
  }, [isActive])
  if (!isActive) return <span className="text-muted-foreground">--:--</span>
  // A missing or unreadable end time gives NaN, which has to become 0 before Math.max, since
  // Math.max(0, NaN) is still NaN. An end that has passed is negative and is raised to 0. With
  // 90,500 ms left the result is 90; with 59,999 ms it is 59, which already counts as urgent.
  const seconds = Math.max(0, Math.floor((Date.parse(session?.ends_at ?? '') - getServerNow()) / 1_000) || 0)
  return (
    <span className={cn(seconds < URGENT_SECONDS && 'text-destructive motion-safe:animate-pulse')}>
      {formatAuctionCountdown(seconds)}
    </span>
  )
}

/** Price, time, bids and bidders. A silent auction shows only the time until it ends. */
export function AuctionFigures({
  facts,
  showsBidders = true,
}: {
  facts: AuctionFacts
  /**
   * When false, the count of bidders is left out and the count of bids stays.
   */
  showsBidders?: boolean
}) {
  const t = useTranslation()
  // The price is also the key of its own element, so a new price mounts that element again and
  // replays the rise animation. While sealed the key stays 0, so a bid causes no movement that
  // would give it away. The reserve badge needs a real true or false from the session; without
  // one, nothing is said about a reserve.
  const { isSealed, isEnded, price, session } = facts
  const highestBid = isEnded ? t('Final bid') : t('Current bid')
  // With no bids the price is still the starting one, even after the end. An ended auction with 3
  // bids says "Final bid", and one with 0 says "Starting price".
  const priceLabel = session?.total_bids ? highestBid : t('Starting price')
  // A preview has no session, so these counts can be undefined; they are shown as 0.
  const counts = [
    { caption: t('Bids'), count: session?.total_bids },
    ...(showsBidders ? [{ caption: t('Bidders'), count: session?.unique_bidders }] : []),
  ]
  const caption = 'text-xs text-muted-foreground'
  return (
    // A phone held sideways shows only one part above the bid: the price to beat.
    <div className="rounded-xl border bg-card tabular-nums [@media(max-height:479px)]:order-first">
      <dl className="flex items-end justify-between gap-4 px-4 py-3">
        <div className="min-w-0">
          <dt className={caption}>{isSealed ? t('Bids are hidden') : priceLabel}</dt>
          <dd
            key={isSealed ? 0 : price}
            className="truncate text-[2rem]/10 font-semibold tracking-tight text-(--auction-accent,inherit) motion-safe:animate-rise"
          >
            {isSealed ? t('Sealed') : formatAuctionMoney(price)}
          </dd>
        </div>
        <div className="shrink-0 text-right">
          <dt className={caption}>{t('Time left')}</dt>
          <dd className="text-2xl/10 font-semibold">
            <AuctionCountdown facts={facts} />
          </dd>
        </div>
      </dl>
      <div className="flex min-h-10 flex-wrap items-center justify-between gap-x-3 gap-y-1 border-t px-4 py-1.5">
        <dl className="flex gap-4">
          {counts.map((figure) => (
            <div key={figure.caption} className="flex items-baseline gap-1.5">
              <dt className={caption}>{figure.caption}</dt>
              <dd className="text-sm font-semibold">{isSealed ? '--' : (figure.count ?? 0)}</dd>
            </div>
          ))}
        </dl>
        {!isSealed && typeof session?.reserve_met === 'boolean' && (
          <Badge variant={session.reserve_met ? 'success' : 'outline'}>
            {session.reserve_met ? t('Reserve met') : t('Reserve not met')}
          </Badge>
        )}
      </div>
    </div>
  )
}
