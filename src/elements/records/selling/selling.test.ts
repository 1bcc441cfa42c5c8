/*
 * Checks the way from a stored checkout to a payment: what a cart costs, which methods can take
 * the money and where the buyer is sent, and then how a purchased video link is played. The price
 * cases share one checkout and vary only the cart, with amounts in minor units. Most cases are
 * rows of a table whose last entry is the expected result.
 */
import { describe, expect, it } from 'vitest'
import { priceCart, quoteOf } from './cartPrice'
import { readCheckout } from './checkout'
import { buildHostedCheckoutUrl, checkPaymentMethodReadiness } from './paymentMethods'
import { resolvePlayableVideo } from './resolvePlayableVideo'

const method = (type: string, config = {}) => ({ type, enabled: true, config })

describe('priceCart', () => {
  // Three pieces at 19.99 make 5997. Tax of 7.5% is 449.775, rounded to 450, and the first
  // shipping option adds 490 when the cart picks none, so the total is 6937. With TEN the discount
  // of 599.7 becomes 600 and tax is taken on the remaining 5397, which gives 405. ALL is worth
  // more than the goods, so it stops at 5997 and leaves only shipping to pay.
  const checkout = readCheckout({
    products: [{ price: 19.99, quantity: 3 }],
    pricing: {
      tax_enabled: true,
      taxRate: 7.5,
      discountCodesEnabled: true,
      shippingEnabled: true,
      shippingOptions: [
        { id: 'post', price: 4.9 },
        { id: 'express', price: 12 },
      ],
    },
    discount_codes: [
      { code: 'TEN', value: 10 },
      { code: 'ALL', type: 'fixed', value: 500 },
      { code: 'BIG', value: 5, minPurchase: 60 },
      { code: 'OFF', value: 5, enabled: false },
    ],
  })

  it.each([
    [{}, { price: { subtotalMinor: 5997, taxMinor: 450, totalMinor: 6937 } }],
    [
      { discountCode: ' ten ', shippingOptionId: 'express' },
      { price: { discountMinor: 600, taxMinor: 405, totalMinor: 7002 } },
    ],
    [{ discountCode: 'ALL' }, { price: { discountMinor: 5997, taxMinor: 0, totalMinor: 490 } }],
    [{ discountCode: 'BIG' }, { ok: false, vars: { amount: '$60' } }],
    [
      { discountCode: 'BIG', lines: checkout.products.map((line) => ({ ...line, currency: 'EUR' })) },
      { ok: false, vars: { amount: '€60' } },
    ],
    [{ discountCode: 'OFF' }, { ok: false, message: 'Invalid discount code' }],
  ])('prices %o', (cart, priced) => {
    expect(priceCart(checkout, { lines: checkout.products, ...cart })).toMatchObject(priced)
  })

  it.each([
    [
      ['physical', 'digital'],
      [490, 0],
    ],
    [
      ['digital', 'service'],
      [490, 490],
    ],
  ])('charges shipping for each of %o alone: %o', (types, shipping) => {
    // The products are replaced but the pricing of the shared checkout stays. A digital line ships
    // for nothing only beside a physical product in the same checkout; where no product is
    // physical, each line is charged 490.
    const { products } = readCheckout({ products: types.map((type, id) => ({ id, type, price: 20 })) })
    const charged = products.map((line) => priceCart({ ...checkout, products }, { lines: [line] }))
    expect(charged).toMatchObject(shipping.map((shippingMinor) => ({ price: { shippingMinor } })))
  })

  it('names the price of one piece as it is charged, also where that has no cents', () => {
    // Yen have no minor digits, so 1250.5 is rounded to 1251 before it is multiplied: two pieces
    // cost 2502, where rounding the sum would give 2501.
    const yen = readCheckout({
      products: [{ price: 1250.5, quantity: 2, currency: 'JPY' }],
    })
    const priced = priceCart(yen, { lines: yen.products })
    // A refused price makes this expression false, which fails the match instead of reading a
    // quote from it.
    expect(priced.ok && quoteOf(yen.products, priced)).toMatchObject({
      subtotal: 2502,
      items: [{ price: 1251 }],
    })
  })
})

it('fills the buyer into a Stripe link, and into no other', () => {
  // The link already carries an address, which shows that the buyer's email replaces it in place
  // and is not added a second time.
  const [link, buyer] = ['https://pay.example.com/a?prefilled_email=old', { email: 'gus@example.com' }]
  expect(buildHostedCheckoutUrl(method('stripe', { payment_link: link }), buyer)).toBe(
    'https://pay.example.com/a?prefilled_email=gus%40example.com&client_reference_id=gus_example_com',
  )
  expect(buildHostedCheckoutUrl(method('paypal', { url: link }), buyer)).toBe(link)
})

/**
 * Has an account to pay but no link, so its cases get past the link check and reach the rules for
 * recurring items and availability.
 */
const seller = method('paypal', { paypalEmail: 'shop@example.com' })

it.each([
  [null, {}, 'Select a payment method.'],
  [method('paypal', { checkoutUrl: 'https://pay.example.com' }), { hasRecurring: true }, true],
  [seller, { items: [{ isRecurring: true }] }, 'PayPal only works for one-time items.'],
  [seller, { paypalAvailable: 'true' }, 'PayPal is not available for this checkout.'],
  [seller, { paypalAvailable: true }, true],
  [
    method('stripe', { url: 'javascript:alert(1)' }),
    {},
    'Hosted checkout URL required for this payment method.',
  ],
  [method('barter'), {}, 'This payment method is not available.'],
])('says whether %o can be paid with %o', (chosen, facts, expected) => {
  const readiness = checkPaymentMethodReadiness(chosen, {}, facts)
  // Joins both outcomes into one value to compare: true when the method is ready, otherwise the
  // reason. A PayPal link is ready even with recurring items because links are checked first, and
  // the text 'true' does not count as available.
  expect(readiness.ready || readiness.reason).toBe(expected)
})

it.each([
  [
    'https://m.youtube.com/watch?v=abcdefghijk',
    'https://www.youtube-nocookie.com/embed/abcdefghijk?autoplay=1',
  ],
  ['https://youtu.be/abcdefghij', undefined],
  ['https://vimeo.com/channels/staff/123456', 'https://player.vimeo.com/video/123456?autoplay=1'],
  ['https://vimeo.com/about', undefined],
  ['https://example.com/a.MOV?x=1', 'https://example.com/a.MOV?x=1'],
  ['ftp://example.com/a.mp4', undefined],
])('plays %s as %s', (link, src) => expect(resolvePlayableVideo(link)?.src).toBe(src))
