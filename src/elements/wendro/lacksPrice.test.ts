import { expect, it } from 'vitest'
import { writeCheckout } from '../../../local-platform/services/integrations/wendro/writeSales'
import { lacksPrice, mayMisreadPrice } from './lacksPrice'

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

it.each([
  ['Checkout for VIP workshop, $1,299', false],
  ['Checkout for the course, 1 299,50 €', false],
  ['Sell the pro plan for $19.99 a month', false],
  ['Sell tickets for two hundred dollars', false],
  ['sell my ebook for free', false],
  ['Sell my course worth $2,000 for just $200', true],
  ['Checkout for my book with $5 shipping at $29', true],
  ['Sell my course in 3 installments of $99', true],
  ['Checkout for my retreat with a $500 deposit', true],
  ['Vender meu curso por R$ 1.299', true],
  ['Sell my course for $400 CAD', true],
])('has the price of "%s" checked: %s', (request, isChecked) => {
  expect(mayMisreadPrice(writeCheckout(request).data, request)).toBe(isChecked)
})
