/*
 * Runs writeCheckout and writeAuction on whole requests in several languages and number formats.
 * The tables check that a price is read completely or not at all, that other numbers aren't taken
 * for prices, and that the phrases around a price don't end up in the item's name or description.
 */
import { expect, it } from 'vitest'
import { recordOf } from '@protocol/fields'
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
  // If a price isn't fully understood, none is set.
  ['sell the retreat for 2 thousand five hundred dollars', 0],
  ['sell the retreat for $2x', 0],
])('reads the whole price of "%s"', (request, price) => {
  // The array must hold exactly one product, so the 3 in "3 sessions for 200€" may not become a
  // second one.
  expect(recordOf(writeCheckout(request).data).products).toMatchObject([{ price }])
})

// The columns are the opening, reserve and buy-now price. In the last row the only price is a
// minimum, and it becomes the opening price as well.
it.each([
  ['auction my painting, start 500, reserve 2 000, buy now 5k', 500, 2000, 5000],
  ['Subasta mi cuadro con reserva de 3.000 € desde 1.500 €', 1500, 3000, undefined],
  ['Subasta mi cuadro, precio inicial 500 €, compra ya 2.000 €', 500, undefined, 2000],
  ['Leilão do quadro a partir de $500 com reserva de $3.000', 500, 3000, undefined],
  ['Auction my painting at $500 with a minimum price of $3,000', 500, 3000, undefined],
  ['Auction my mug, minimum price $20', 20, 20, undefined],
])('reads the whole prices of "%s"', (request, starting_price, reserve_price, buy_now_price) => {
  const data = recordOf(writeAuction(request).data)
  // An empty description proves that each price phrase was cut out completely.
  expect(data).toMatchObject({ starting_price, item: { description: '' } })
  expect([data.reserve_price, data.buy_now_price]).toEqual([reserve_price, buy_now_price])
})

// These names end in "e", "y" and "a", which are also small words that may lead on to a price.
// They must not lose that letter.
it.each([
  ['Auction my bike starting at 50 dollars', 'Bike'],
  ['Auction a toy starting at $5', 'Toy'],
  ['Subasta una piñata desde 50 dólares', 'Una Piñata'],
])('keeps the whole name of the item in "%s"', (request, name) => {
  expect(writeAuction(request).data).toMatchObject({ item: { name } })
})

// Only a number ends an entry: "tea and cake 7" is one product.
it.each([
  ['sell: tea 3, a cake 4 and coffee 2', [3, 4, 2]],
  ['sell tea and cake 7, and coffee 2', [7, 2]],
])('reads a list of prices without a currency: "%s"', (request, prices) => {
  expect(recordOf(writeCheckout(request).data).products).toMatchObject(prices.map((price) => ({ price })))
})
