import { TrendingDown, TrendingUp } from 'lucide-react'
import type { TickerCoin } from '@/elements/records/cryptoTicker'
import { cn } from '@/lib/look/classNames'

/** Dollars with cents, grouped as the reader is used to; six decimals below one dollar. */
export const formatTickerPrice = (price: number): string =>
  price < 1
    ? `$${price.toFixed(6)}`
    : `$${price.toLocaleString(undefined, { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`

/** A coin's disc, with the start of its symbol. */
export function CoinIcon({ coin, className }: { coin: TickerCoin; className?: string }) {
  return (
    <span
      aria-hidden
      className={cn(
        'grid size-8 shrink-0 place-items-center rounded-full text-xs font-bold text-white',
        className,
      )}
      style={{ background: `linear-gradient(135deg, ${coin.color} 30%, var(--color-brand-purple))` }}
    >
      {coin.symbol.slice(0, 2)}
    </span>
  )
}

/** The change of a price in 24 hours, in percent; nothing when it is not known. */
export function TickerChangeBadge({ change }: { change: number | null }) {
  if (change === null) return null
  const isDrop = change < 0
  const Trend = isDrop ? TrendingDown : TrendingUp
  return (
    <span
      className={cn(
        'inline-flex items-center gap-1 rounded-full bg-stage/70 px-1.5 py-0.5 text-xs font-semibold tabular-nums',
        isDrop ? 'text-[#f87171]' : 'text-brand-green',
      )}
    >
      <Trend aria-hidden className="size-3" />
      <span className="sr-only">{isDrop ? '−' : '+'}</span>
      {Math.abs(change).toFixed(2)}%
    </span>
  )
}
