import { recordOf, textOf } from '@protocol/fields'
import { clampTickerRefreshSeconds } from '@/elements/records/cryptoTicker'
import type { Family } from '../../platform'
import { askPriceFeed } from './askPriceFeed'
import { PriceBook } from './PriceBook'

const COIN_ID = /^[a-z\d][a-z\d-]{0,79}$/
const MAX_COINS = 50

/** Prices for the crypto ticker. Tests name their own with the switch "prices", and never reach the feed. */
export const pricesFamily: Family = {
  routes(api, { clock, faults }) {
    const book = new PriceBook(askPriceFeed, clock.now)

    api.get('/public/crypto-prices', async (request, reply) => {
      const { coins, every } = recordOf(request.query)
      const ids = [...new Set(textOf(coins).toLowerCase().split(','))].filter((id) => COIN_ID.test(id))
      const ofTest = faults.switched('prices')
      const prices = ofTest ? recordOf(ofTest.prices) : await book.pricesOf(ids.slice(0, MAX_COINS))
      // All pages with the same interval come back at the same moment, and share one question to the feed.
      const slotMs = clampTickerRefreshSeconds(every) * 1000
      const now = clock.now()
      return reply
        .header('Cache-Control', 'no-store')
        .send({ prices, now, next: now - (now % slotMs) + slotMs })
    })
  },
}
