/*
 * Tests the book with the real `askPriceFeed`, over a stubbed `fetch` and a clock moved by hand.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { askPriceFeed } from './askPriceFeed'
import { PriceBook } from './PriceBook'

afterEach(() => vi.unstubAllGlobals())

const AT = '2026-01-01T00:00:00Z'
const coin = (id: string, price: number | null) => ({
  id,
  name: id,
  symbol: 'x',
  current_price: price,
  last_updated: AT,
})

it('asks the feed once per slot, and shows the time of an old price while the feed is down', async () => {
  let now = 0
  const feed = vi.fn<typeof fetch>(async () =>
    Response.json([coin('bitcoin', 60_000), coin('polygon-ecosystem-token', 0.5), coin('dead', null)]),
  )
  vi.stubGlobal('fetch', feed)
  const book = new PriceBook(askPriceFeed, () => now)
  const ids = ['bitcoin', 'polygon', 'matic-network', 'dead', 'unknown']
  const [first, second] = await Promise.all([book.pricesOf(ids), book.pricesOf(['bitcoin'])])
  // Both polygon ids get their successor's quote. `dead` has no price and `unknown` no coin, so
  // they are left out.
  expect(Object.keys(first)).toEqual(['bitcoin', 'polygon', 'matic-network'])
  expect(second.bitcoin).toMatchObject({ usd: 60_000, change24h: null, at: Date.parse(AT) })
  expect(feed).toHaveBeenCalledOnce()

  // Slot 1 begins, so bitcoin is asked for again. The failure becomes an empty answer, and the old
  // quote stays.
  now = 10_000
  feed.mockRejectedValue(new TypeError('fetch failed'))
  expect(await book.pricesOf(['bitcoin', 'solana'])).toEqual(second)
  expect(feed).toHaveBeenCalledTimes(2)
})
