/*
 * Draws priced coins either as an endless band or as a card with tiles or rows. Both views take
 * the same props, so a caller can swap them freely, and both show the notice in place of the coins
 * when there is one. Neither fetches anything: each new price arrives as new props and redraws the
 * coins.
 */
import { Activity } from 'lucide-react'
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import type { TickerDraft } from '@/elements/records/cryptoTicker'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { CoinIcon, formatTickerPrice, TickerChangeBadge } from './coinParts'
import type { PricedCoin } from './followCryptoPrices'
import './ticker.css'

interface CoinProps {
  coin: PricedCoin
  ticker: TickerDraft
}

export interface TickerViewProps {
  ticker: TickerDraft
  coins: readonly PricedCoin[]
  /**
   * The band tells just "top" from the rest; the card also reads corners and sides.
   */
  position: string
  /** Stands in place of the coins while there are none. */
  notice: ReactNode
  closeButton: ReactNode
}

/** The time in which the band moves by 1,000 pixels. */
const cycleSeconds = (speed: number) => Math.max(8, 24 / (speed / 50))

/**
 * The animation's duration follows the width of the list, so long and short lists run at about the
 * same pace. At speed 50, 1,000 pixels take 24 s; from speed 150 upward the time stays at 8 s.
 */
function BandRun({ ticker, coins }: Pick<TickerViewProps, 'ticker' | 'coins'>) {
  const run = useRef<HTMLDivElement>(null)
  // Width of one of the two lists, rounded up to a hundred. A run of 2,350 pixels gives 1200, and
  // at speed 50 a duration of 28.8 s. The 1000 serves until the first measurement.
  const [listWidth, setListWidth] = useState(1000)
  useLayoutEffect(() => {
    // Rounded, or every new price would change the duration and make the band jump.
    const measure = () => setListWidth(Math.ceil((run.current?.offsetWidth || 2000) / 200) * 100)
    // An observer also reports once when it starts, so no separate first measurement is needed.
    const observer = new ResizeObserver(measure)
    if (run.current) observer.observe(run.current)
    return () => observer.disconnect()
  }, [])
  // The same items fill both lists; the second is hidden from screen readers, so that prices are
  // not read twice.
  const items = coins.map((coin) => (
    <li key={coin.id} className="flex items-center gap-2 px-5 text-sm whitespace-nowrap">
      {ticker.show_icons && <CoinIcon coin={coin} className="size-6 text-[0.625rem]" />}
      <span className="font-bold">{coin.symbol}</span>
      <span className="tabular-nums">{formatTickerPrice(coin.price)}</span>
      {ticker.show_24h_change && <TickerChangeBadge change={coin.change24h} />}
    </li>
  ))
  // Two equal lists: at the end of a run the second one is where the first began.
  return (
    <div className="min-w-0 flex-1 [scrollbar-width:none] overflow-hidden motion-reduce:overflow-x-auto">
      <div
        ref={run}
        className="ticker-run pointer-events-auto flex w-max *:flex *:min-w-[100cqw] *:justify-around"
        style={{ animationDuration: `${(cycleSeconds(ticker.scroll_speed) * listWidth) / 1000}s` }}
      >
        <ul>{items}</ul>
        <ul aria-hidden className="motion-reduce:hidden!">
          {items}
        </ul>
      </div>
    </div>
  )
}

/** Prices that run across the stage. */
export function TickerBand({ ticker, coins, position, notice, closeButton }: TickerViewProps) {
  // Any position but "top", an empty one included, puts the band at the bottom.
  return (
    <div
      className={cn(
        'ticker-band flex h-11 items-center justify-center text-white',
        position === 'top' ? 'self-start' : 'self-end',
      )}
    >
      {notice ? <div className="flex-1">{notice}</div> : <BandRun ticker={ticker} coins={coins} />}
      {closeButton}
    </div>
  )
}

/**
 * The top line disappears when it has nothing in it: with icons off, that happens if changes are
 * off or this coin's change is unknown.
 */
function CoinTile({ coin, ticker }: CoinProps) {
  const t = useTranslation()
  return (
    <>
      <div className="mb-2 flex items-center justify-between gap-1 empty:hidden">
        {ticker.show_icons && <CoinIcon coin={coin} />}
        {ticker.show_24h_change && <TickerChangeBadge change={coin.change24h} />}
      </div>
      <div className="text-xs font-semibold text-white/70">{coin.symbol}</div>
      <div className="truncate text-lg font-bold tabular-nums">{formatTickerPrice(coin.price)}</div>
      <div className="truncate text-xs text-white/60">{t(coin.name)}</div>
    </>
  )
}

/**
 * Takes the same props as the tile, which lets the card pick either one as its item component. The
 * middle column may shrink to nothing, so a long name is cut instead of pushing the price out.
 */
function CoinRow({ coin, ticker }: CoinProps) {
  const t = useTranslation()
  return (
    <>
      {ticker.show_icons && <CoinIcon coin={coin} />}
      <div className="min-w-0 flex-1">
        <div className="text-sm font-bold">{coin.symbol}</div>
        <div className="truncate text-xs text-white/60">{t(coin.name)}</div>
      </div>
      <div className="font-semibold tabular-nums">{formatTickerPrice(coin.price)}</div>
      {ticker.show_24h_change && <TickerChangeBadge change={coin.change24h} />}
    </>
  )
}

/**
 * Splits a position into a vertical and a horizontal part. "bottom_left" gives the lower left
 * corner, and "top" the middle of the upper edge. The bare sides differ in height: "left" lands at
 * the top and "right" at the bottom. An empty or unknown position ends in the upper right corner.
 */
function tickerPlacement(position: string): string {
  const isAtBottom = ['bottom', 'bottom_left', 'bottom_right', 'right'].includes(position)
  const isCentered = position === 'top' || position === 'bottom'
  const side = ['left', 'top_left', 'bottom_left'].includes(position)
    ? 'justify-self-start'
    : 'justify-self-end'
  return cn(isAtBottom ? 'self-end' : 'self-start', isCentered ? 'justify-self-center' : side)
}

/** Prices on a card, as a grid or a list. */
export function TickerCard({ ticker, coins, position, notice, closeButton }: TickerViewProps) {
  const t = useTranslation()
  // Every style other than "grid" is drawn as rows.
  const isGrid = ticker.display_style === 'grid'
  const Coin = isGrid ? CoinTile : CoinRow
  // The header keeps its height while the list scrolls beneath it, so the close button stays in
  // reach with many coins. Each item passes its index to the stylesheet as a custom property,
  // which the style type does not know, hence the cast.
  return (
    <section
      className={cn(
        'pointer-events-auto flex max-h-full max-w-full flex-col overflow-hidden rounded-2xl border border-white/15 bg-stage text-white shadow-float',
        isGrid ? 'w-88' : 'w-96',
        tickerPlacement(position),
      )}
    >
      <header className="flex h-11 shrink-0 items-center gap-2 bg-linear-135 from-brand-purple from-35% to-brand-green pl-4 text-sm font-semibold">
        <Activity aria-hidden className="size-4 shrink-0" />
        <h2 className="flex-1 truncate pr-2">
          {ticker.name || (isGrid ? t('Crypto Prices') : t('Live Crypto Prices'))}
        </h2>
        {closeButton}
      </header>
      {notice ? (
        <div className="py-8">{notice}</div>
      ) : (
        <ul
          className={cn(
            'grid max-h-[500px] gap-2 overflow-y-auto p-3',
            isGrid ? 'grid-cols-2' : 'grid-cols-1',
          )}
        >
          {coins.map((coin, index) => (
            <li
              key={coin.id}
              className={cn(
                'rounded-xl bg-[#0b1b3a]',
                isGrid ? 'ticker-tile p-3' : 'ticker-row flex items-center gap-3 px-3 py-2',
              )}
              style={{ '--index': index } as CSSProperties}
            >
              <Coin coin={coin} ticker={ticker} />
            </li>
          ))}
        </ul>
      )}
    </section>
  )
}
