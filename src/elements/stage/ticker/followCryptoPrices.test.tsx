/*
 * Runs the price follower against a fake API and a fake clock that starts at 0, so request times
 * can be compared as plain seconds. One further test covers how older ticker records are read and
 * saved.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '@protocol/durations'
import { buildTickerPayload, readTicker } from '@/elements/records/cryptoTicker'
import { logger } from '@/lib/logging/logger'
import { fakeApiAnswer, refusal } from '@/lib/testing/fakeApi'
import { followCryptoPrices } from './followCryptoPrices'

let stop: AbortController

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  stop = new AbortController()
})
afterEach(() => {
  // Aborted while the fake clock is still in place, since the follower's timers belong to it.
  stop.abort()
  vi.useRealTimers()
})

/**
 * The push returns the new length, so the answer function gets 1 for the first request.
 */
function follow(answer: (count: number) => object) {
  const seen = { askedAt: [] as number[], ids: null as string[] | null }
  fakeApiAnswer(() => answer(seen.askedAt.push(Date.now() / 1000)))
  followCryptoPrices(
    ['bitcoin', 'solana'],
    30,
    (coins) => (seen.ids = coins.map(({ id }) => id)),
    stop.signal,
  )
  return seen
}

const aged = (minutes: number) => ({ usd: 1, at: Date.now() - minutes * MINUTE_MS })

// The next slot at 12 s plus a 250 ms margin gives 12.25. Bitcoin has 1.5 minutes left, so it
// survives the failed second request and is gone at two minutes.
it('follows the slots of the server, and keeps a price only until it is half an hour old', async () => {
  const seen = follow((count) =>
    count === 1
      ? { prices: { bitcoin: aged(28.5), solana: aged(31) }, now: 0, next: 12_000 }
      : { prices: {} },
  )
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect(seen).toEqual({ askedAt: [0, 12.25], ids: ['bitcoin'] })
  await vi.advanceTimersByTimeAsync(MINUTE_MS)
  expect(seen.ids).toEqual([])
})

// Waits double from 60 s to 480 s and stay there. The event at 1500 asks at once and resets the
// back-off, so the next request follows after 60 s.
it('backs off while the service is away, and asks at once when the page is shown again', async () => {
  const seen = follow(() => refusal(503))
  await vi.advanceTimersByTimeAsync(1_500_000)
  document.dispatchEvent(new Event('visibilitychange'))
  await vi.advanceTimersByTimeAsync(MINUTE_MS + 1)
  expect(seen).toEqual({ askedAt: [0, 60, 180, 420, 900, 1380, 1500, 1560], ids: [] })
})

it('reads an older ticker and saves it under all its names', () => {
  const address = `0X${'AB'.repeat(20)}`
  const older = {
    symbols: [' eth ', 'doge', address],
    style: 'list',
    update_frequency: 0,
    refreshInterval: 3,
  }
  expect(buildTickerPayload(readTicker(older))).toMatchObject({
    name: 'Crypto Ticker (3 coins)',
    coins: ['ethereum', 'dogecoin', address.toLowerCase()],
    symbols: ['ETH', 'DOGE', '0XAB…BAB'],
    display_style: 'list',
    displayStyle: 'list',
    update_frequency: 10,
  })
})
