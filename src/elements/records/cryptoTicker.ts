import {
  type AnyRecord,
  choiceOf,
  firstField,
  listOf,
  numberOf,
  recordOf,
  textOf,
  capitalize,
} from '@protocol/fields'
import { text } from '@/lib/language/text'

export const TICKER_REFRESH_MIN_SECONDS = 10
export const TICKER_REFRESH_MAX_SECONDS = 300
export const TICKER_PRICE_MAX_AGE_MS = 30 * 60_000

const DEFAULT_COINS = ['bitcoin', 'ethereum', 'solana']
const OTHER_COIN_COLOR = '#6a1fbf'

type TickerStyle = 'scrolling' | 'grid' | 'list'

/** How a coin is shown. */
export interface TickerCoin {
  id: string
  symbol: string
  name: string
  color: string
}

/** The coins that the editor offers. */
export const CRYPTO_COINS: readonly TickerCoin[] = [
  { id: 'bitcoin', symbol: 'BTC', name: 'Bitcoin', color: '#f7931a' },
  { id: 'ethereum', symbol: 'ETH', name: 'Ethereum', color: '#627eea' },
  { id: 'binancecoin', symbol: 'BNB', name: 'BNB', color: '#f3ba2f' },
  { id: 'solana', symbol: 'SOL', name: 'Solana', color: '#9945ff' },
  { id: 'ripple', symbol: 'XRP', name: 'XRP', color: '#00aae4' },
  { id: 'cardano', symbol: 'ADA', name: 'Cardano', color: '#0033ad' },
  { id: 'avalanche-2', symbol: 'AVAX', name: 'Avalanche', color: '#e84142' },
  { id: 'polkadot', symbol: 'DOT', name: 'Polkadot', color: '#e6007a' },
  { id: 'polygon', symbol: 'MATIC', name: 'Polygon', color: '#8247e5' },
  { id: 'chainlink', symbol: 'LINK', name: 'Chainlink', color: '#2a5ada' },
]

/** The coins that the stage knows by symbol, name and color. */
export const TICKER_COINS: readonly TickerCoin[] = [
  ...CRYPTO_COINS,
  { id: 'dogecoin', symbol: 'DOGE', name: 'Dogecoin', color: '#c2a633' },
]

/** What the editor saves. */
export interface CryptoTickerPayload {
  name: string
  coins: string[]
  symbols: string[]
  display_style: TickerStyle
  displayStyle: TickerStyle
  style: TickerStyle
  show_24h_change: boolean
  show_icons: boolean
  update_frequency: number
  scroll_speed: number
}

export type TickerDraft = Omit<CryptoTickerPayload, 'symbols' | 'displayStyle' | 'style'>

/** Whether the editor offers the coin. */
export const isKnownCryptoCoin = (id: string): boolean => CRYPTO_COINS.some((coin) => coin.id === id)

/** Whether an id is the address of an Ethereum token's contract. */
export const isContractAddress = (id: string): boolean => /^0x[\da-f]{40}$/i.test(id.trim())

/** A coin's row of the table; any other coin as the price service names it, else as its id suggests. */
export function tickerCoinDisplay(id: string, answer: { name?: unknown; symbol?: unknown } = {}): TickerCoin {
  const known = TICKER_COINS.find((coin) => coin.id === id)
  if (known) return known
  const other = (symbol: string, name: string) => ({
    id,
    symbol: symbol.toUpperCase(),
    name,
    color: OTHER_COIN_COLOR,
  })
  if (textOf(answer.name)) return other(textOf(answer.symbol) || id.slice(0, 4), textOf(answer.name))
  if (isContractAddress(id))
    return other(`${id.trim().slice(0, 4)}…${id.trim().slice(-3)}`, text('Ethereum token'))
  const words = id.split('-').map(capitalize)
  return other(id.slice(0, 4), words.join(' '))
}

const cryptoTickerSymbol = (id: string): string => tickerCoinDisplay(id).symbol

/** Whole seconds from 10 to 300; 30 for anything that is no positive number. */
export function clampTickerRefreshSeconds(value: unknown): number {
  const seconds = numberOf(value)
  if (seconds <= 0) return 30
  return Math.min(TICKER_REFRESH_MAX_SECONDS, Math.max(TICKER_REFRESH_MIN_SECONDS, Math.round(seconds)))
}

/** The ids of a ticker's coins, which a record may also name by their symbols. */
export function tickerCoinIds(config: unknown): string[] {
  const { coins, coin_ids, symbols } = recordOf(config)
  const entries = [coins, coin_ids, symbols].map(listOf).find((list) => list.length > 0) ?? DEFAULT_COINS
  const ids = entries.map((entry) => {
    const word = textOf(entry).trim()
    return TICKER_COINS.find(({ symbol }) => symbol === word.toUpperCase())?.id ?? word.toLowerCase()
  })
  return [...new Set(ids.filter(Boolean))]
}

const isOn = (data: AnyRecord, ...names: string[]) => names.every((name) => data[name] !== false)

/** Reads a ticker's data in either spelling. Without data it gives a new ticker. */
export function readTicker(config?: unknown): TickerDraft {
  const data = recordOf(config)
  const speed = numberOf(data.scroll_speed)
  const refresh = numberOf(data.update_frequency) > 0 ? data.update_frequency : data.refreshInterval
  return {
    name: textOf(data.name),
    coins: tickerCoinIds(data),
    display_style: choiceOf(
      firstField(data, 'display_style', 'displayStyle', 'style'),
      ['grid', 'list'],
      'scrolling',
    ),
    show_24h_change: isOn(data, 'show_24h_change', 'show24hChange', 'show_change'),
    show_icons: isOn(data, 'show_icons', 'showIcons'),
    update_frequency: clampTickerRefreshSeconds(refresh),
    scroll_speed: speed > 0 ? speed : 50,
  }
}

/** The record to store, with the copies that older readers look for. */
export function buildTickerPayload(draft: TickerDraft): CryptoTickerPayload {
  const count = draft.coins.length
  return {
    ...draft,
    name: draft.name.trim() ? draft.name : `Crypto Ticker (${count} ${count === 1 ? 'coin' : 'coins'})`,
    symbols: draft.coins.map(cryptoTickerSymbol),
    displayStyle: draft.display_style,
    style: draft.display_style,
    update_frequency: clampTickerRefreshSeconds(draft.update_frequency),
  }
}
