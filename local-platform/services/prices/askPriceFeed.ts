import { type AnyRecord, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { isContractAddress } from '@/elements/records/cryptoTicker'

const FEED = 'https://api.coingecko.com/api/v3'
const TIMEOUT_MS = 8_000

/** Ids that the feed has given up, with their successors. */
const FEED_IDS = new Map([
  ['polygon', 'polygon-ecosystem-token'],
  ['matic-network', 'polygon-ecosystem-token'],
])

/** A price as the feed told it. `at` is the time of the price, not that of the question. */
export interface Quote {
  usd: number
  change24h: number | null
  at: number
  name: string
  symbol: string
}

type Found = [id: string, quote: Quote][]

async function ask(path: string): Promise<unknown> {
  const answer = await fetch(FEED + path, { signal: AbortSignal.timeout(TIMEOUT_MS) })
  if (answer.status === 404) return null
  if (!answer.ok) throw new Error(`The price feed answered ${answer.status}.`)
  return answer.json()
}

function quoteOf(id: string, coin: AnyRecord, price: unknown, change: unknown): Found {
  const usd = numberOrNull(price)
  const at = Date.parse(textOf(coin.last_updated))
  if (usd === null || Number.isNaN(at)) return []
  return [
    [id, { usd, change24h: numberOrNull(change), at, name: textOf(coin.name), symbol: textOf(coin.symbol) }],
  ]
}

async function askCoins(ids: readonly string[]): Promise<Found> {
  if (ids.length === 0) return []
  const feedIdOf = (id: string) => FEED_IDS.get(id) ?? id
  const coins = listOf(await ask(`/coins/markets?vs_currency=usd&ids=${ids.map(feedIdOf).join(',')}`)).map(
    recordOf,
  )
  return ids.flatMap((id) => {
    const coin = coins.find((one) => one.id === feedIdOf(id)) ?? {}
    return quoteOf(id, coin, coin.current_price, coin.price_change_percentage_24h)
  })
}

async function askToken(address: string): Promise<Found> {
  const coin = recordOf(await ask(`/coins/ethereum/contract/${address}`))
  const market = recordOf(coin.market_data)
  return quoteOf(address, coin, recordOf(market.current_price).usd, market.price_change_percentage_24h)
}

/** The prices that the feed has of these coins and token contracts; none while it is away. */
export async function askPriceFeed(ids: readonly string[]): Promise<Map<string, Quote>> {
  const questions = [
    askCoins(ids.filter((id) => !isContractAddress(id))),
    ...ids.filter(isContractAddress).map(askToken),
  ]
  const answers = await Promise.allSettled(questions)
  return new Map(answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])))
}
