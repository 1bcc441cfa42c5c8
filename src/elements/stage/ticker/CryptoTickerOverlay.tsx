/*
 * Shows the coins of a ticker element in one of two views. A hook supplies sample prices in a
 * preview and otherwise subscribes to live ones until the ticker changes or unmounts. The
 * component turns that result into coins, a loading notice or an unavailable notice, and passes
 * the same props to whichever view the display style selects.
 */
import { X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { firstField, textOf } from '@protocol/fields'
import type { ElementRendererProps } from '@/elements/layer/ElementStage'
import { StageInsets } from '@/elements/layer/StageInsets'
import { readTicker, tickerCoinDisplay, type TickerDraft } from '@/elements/records/cryptoTicker'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { followCryptoPrices, type PricedCoin } from './followCryptoPrices'
import { TickerBand, TickerCard } from './tickerViews'

/** Prices and changes for previews only. The stage shows real prices or none. */
const TICKER_SAMPLE_PRICES = [
  [67420.2, 2.4],
  [3475.88, 1.1],
  [184.32, -0.7],
  [612.04, 0.8],
  [0.59, -1.9],
  [0.44, 3.1],
] as const

/**
 * Samples repeat after the sixth coin: index 6 gets 67420.2 again. They never expire.
 */
function sampleCoin(id: string, index: number): PricedCoin {
  const [price, change24h] =
    TICKER_SAMPLE_PRICES[index % TICKER_SAMPLE_PRICES.length] ?? TICKER_SAMPLE_PRICES[0]
  return { ...tickerCoinDisplay(id), price, change24h, expiresAt: Infinity }
}

/** The coins that have a price; null until the first answer. */
function usePricedCoins({ coins, update_frequency: everySeconds }: TickerDraft, isPreview: boolean) {
  // A string compares by value, so a freshly read but equal coin list does not restart the
  // requests.
  const wanted = coins.join(',')
  const [latest, setLatest] = useState<{ wanted: string; coins: readonly PricedCoin[] } | null>(null)
  useEffect(() => {
    if (isPreview || !wanted) return undefined
    const stop = new AbortController()
    followCryptoPrices(
      wanted.split(','),
      everySeconds,
      (priced) => setLatest({ wanted, coins: priced }),
      stop.signal,
    )
    // Aborting ends the old subscription before one with new coins or a new interval begins.
    return () => stop.abort()
  }, [wanted, everySeconds, isPreview])
  if (isPreview || !wanted) return coins.map(sampleCoin)
  // Prices are kept with the list they were asked for. After the list changes, the old ones count
  // as not loaded, so the loading notice returns instead of coins that are no longer wanted.
  return latest?.wanted === wanted ? latest.coins : null
}

/** Live coin prices as a band, a grid or a list. */
export default function CryptoTickerOverlay({ element, stage, onClose }: ElementRendererProps) {
  const t = useTranslation()
  const ticker = readTicker(element.data)
  const coins = usePricedCoins(ticker, stage.view === 'preview')
  const isBand = ticker.display_style === 'scrolling'
  const View = isBand ? TickerBand : TickerCard
  // Null means no answer yet; an empty list means that no coin has a usable price. With coins
  // present this is false, and the view draws them.
  const notice = !coins?.length && (
    <p role="status" className="text-center text-sm text-white/80">
      {coins ? t('Price data unavailable') : t('Loading crypto prices...')}
    </p>
  )
  const closeButton = stage.view === 'host' && onClose && (
    <button
      type="button"
      aria-label={t('Close ticker')}
      className="pointer-events-auto grid size-11 shrink-0 place-items-center text-white/80 -outline-offset-2 hover:text-white"
      onClick={onClose}
    >
      <X aria-hidden className="size-4" />
    </button>
  )
  return (
    <StageInsets className={cn(isBand && 'p-0')}>
      {!coins && <span hidden data-render-pending="" />}
      <View
        ticker={ticker}
        coins={coins ?? []}
        position={textOf(firstField(element.data, 'position', 'placement'))}
        notice={notice}
        closeButton={closeButton}
      />
    </StageInsets>
  )
}
