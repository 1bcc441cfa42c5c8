import { expect, it } from 'vitest'
import { lacksPrice } from './lacksPrice'

it.each([
  ['Checkout for my free ebook', false],
  ['sell my ebook for free', false],
  ['vende mi ebook gratis', false],
  ['vende meu ebook grátis', false],
  ['Checkout for my ebook', true],
  ['Checkout for my retreat 900 with free shipping', true],
  ['sell my course for two grand, free shipping', true],
  ['sell my cookbook with free delivery', true],
  ['sell my gluten-free cookbook', true],
  ['risk free coaching for 2000 CHF', true],
  ['vende mi libro con envío gratis', true],
])('asks for the price of "%s": %s', (request, isAsked) => {
  expect(lacksPrice({ products: [{ name: 'It', price: 0 }] }, request)).toBe(isAsked)
  expect(lacksPrice({ products: [{ name: 'It', price: 9 }] }, request)).toBe(false)
})
