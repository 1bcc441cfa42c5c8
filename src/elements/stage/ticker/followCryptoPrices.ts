import { numberOrNull, recordOf } from '@protocol/fields'
import { TICKER_PRICE_MAX_AGE_MS, type TickerCoin, tickerCoinDisplay } from '@/elements/records/cryptoTicker'
import { requestJson } from '@/lib/api/requestJson'
import { logger } from '@/lib/logging/logger'
import { hasVirtualClock, withRealDeadline } from '@/lib/time/realTime'

const REQUEST_TIMEOUT_MS = 15_000
const SLOT_MARGIN_MS = 250
const PRUNE_EVERY_MS = 60_000
const MAX_DOUBLINGS = 4

/** A coin with its price in US dollars, and the time at which that is too old to be shown. */
export interface PricedCoin extends TickerCoin {
  price: number
  change24h: number | null
  expiresAt: number
}

/** One request for prices. `untilNextMs` says when there are new ones, if the server knows. */
async function fetchCryptoPrices(ids: readonly string[], everySeconds: number, signal?: AbortSignal) {
  const coins = ids.map((id) => encodeURIComponent(id.trim().toLowerCase())).join(',')
  const path = `/public/crypto-prices?coins=${coins}&every=${everySeconds}${hasVirtualClock() ? '&names=wait' : ''}`
  const request = {
    token: null,
    cache: 'no-store',
    timeoutMs: null,
    fallbackText: 'Crypto prices responded with {status}',
  } as const
  const answer = await withRealDeadline(REQUEST_TIMEOUT_MS, signal, (limited) =>
    requestJson(path, { ...request, signal: limited }),
  )
  const [serverNow, next] = [numberOrNull(answer.now), numberOrNull(answer.next)]
  return {
    prices: recordOf(answer.prices),
    serverNow,
    untilNextMs: next === null || serverNow === null ? null : next - serverNow,
  }
}

function usableCoins(
  ids: readonly string[],
  { prices, serverNow }: Awaited<ReturnType<typeof fetchCryptoPrices>>,
) {
  return ids.flatMap((id): PricedCoin[] => {
    const entry = recordOf(prices[id])
    const [price, at] = [numberOrNull(entry.usd), numberOrNull(entry.at)]
    const age = serverNow === null || at === null ? 0 : Math.max(0, serverNow - at)
    if (price === null || age >= TICKER_PRICE_MAX_AGE_MS) return []
    const expiresAt = Date.now() + TICKER_PRICE_MAX_AGE_MS - age
    return [{ ...tickerCoinDisplay(id, entry), price, change24h: numberOrNull(entry.change24h), expiresAt }]
  })
}

/**
 * Keeps prices current until the signal aborts. Asks when the server has new ones, backs off after
 * failures, and drops a price once it is half an hour old.
 */
export function followCryptoPrices(
  ids: readonly string[],
  everySeconds: number,
  onCoins: (coins: readonly PricedCoin[]) => void,
  signal: AbortSignal,
): void {
  let coins: readonly PricedCoin[] = []
  let failures = 0
  /** When new prices are due. A page that becomes visible after that asks without a back-off. */
  let dueAt = 0
  let phase: { at: 'asking'; catchUp: boolean } | { at: 'waiting'; until: number } = {
    at: 'waiting',
    until: 0,
  }
  let pending: ReturnType<typeof setTimeout> | undefined

  const show = (next: readonly PricedCoin[]) => onCoins((coins = next))
  const prune = () => show(coins.filter(({ expiresAt }) => expiresAt > Date.now()))

  function askAt(until: number) {
    phase = { at: 'waiting', until }
    clearTimeout(pending)
    pending = setTimeout(() => void ask(), until - Date.now())
  }

  /** Returns how long to wait. */
  async function refresh(): Promise<number> {
    dueAt = Date.now() + everySeconds * 1000
    try {
      const answer = await fetchCryptoPrices(ids, everySeconds, signal)
      const usable = usableCoins(ids, answer)
      if (usable.length === 0) throw new Error('No usable crypto prices')
      failures = 0
      show(usable)
      if (answer.untilNextMs === null || hasVirtualClock()) return everySeconds * 1000
      dueAt = Date.now() + Math.max(0, answer.untilNextMs) + SLOT_MARGIN_MS
      return dueAt - Date.now()
    } catch (error) {
      if (signal.aborted) return 0
      logger.error('Failed to fetch crypto data:', error)
      failures += 1
      prune()
      return everySeconds * 1000 * 2 ** Math.min(failures, MAX_DOUBLINGS)
    }
  }

  async function ask() {
    const asking = { at: 'asking' as const, catchUp: false }
    phase = asking
    const waitMs = await refresh()
    if (asking.catchUp) failures = 0
    if (!signal.aborted) askAt(Date.now() + (asking.catchUp ? 0 : waitMs))
  }

  /** Timers of a hidden page run late or not at all. */
  function comeBack(isRestored: boolean) {
    if (document.visibilityState !== 'visible') return
    const isDue = isRestored || Date.now() >= dueAt
    if (isDue) failures = 0
    if (phase.at === 'asking') phase.catchUp ||= isDue
    else askAt(isDue ? Date.now() : phase.until)
  }

  const pruning = setInterval(prune, PRUNE_EVERY_MS)
  document.addEventListener('visibilitychange', () => comeBack(false), { signal })
  window.addEventListener('pageshow', ({ persisted }) => comeBack(persisted), { signal })
  signal.addEventListener('abort', () => {
    clearInterval(pruning)
    clearTimeout(pending)
  })
  void ask()
}
