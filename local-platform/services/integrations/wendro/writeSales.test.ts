import { recordOf } from '@protocol/fields'
import { expect, it } from 'vitest'
import { writeAuction, writeCheckout } from './writeSales'

it.each([
  ['checkout for coaching at 1 299 €', 1299],
  ['checkout for coaching at 1.299,50 €', 1299.5],
  ["checkout for the retreat at 1'299 euros", 1299],
  ['checkout for my retreat at $2k', 2000],
  ['checkout for my retreat at 3k', 3000],
  ['sell the retreat for 1,5 thousand dollars', 1500],
  ['vende mi curso por 2 mil euros', 2000],
  ['sell 3 sessions for 200€', 200],
  // A list of prices that doesn't end in one.
  [`sell tea 1${', and tea 1'.repeat(60)} today`, 0],
  ['sell a ticket to the 5k run for $20', 20],
  // What can't be read whole has no price yet.
  ['sell the retreat for 2 thousand five hundred dollars', 0],
  ['sell the retreat for $2x', 0],
])('reads the whole price of "%s"', (request, price) => {
  expect(recordOf(writeCheckout(request).data).products).toMatchObject([{ price }])
})

it('reads the whole price at which an auction ends', () => {
  const { data } = writeAuction('auction my painting, start 500, reserve 2 000, buy now 5k')
  expect(recordOf(data)).toMatchObject({ starting_price: 500, reserve_price: 2000, buy_now_price: 5000 })
})

it.each([
  ['sell: tea 3, a cake 4 and coffee 2', [3, 4, 2]],
  ['sell tea and cake 7, and coffee 2', [7, 2]],
])('reads a list of prices without a currency: "%s"', (request, prices) => {
  expect(recordOf(writeCheckout(request).data).products).toMatchObject(prices.map((price) => ({ price })))
})
