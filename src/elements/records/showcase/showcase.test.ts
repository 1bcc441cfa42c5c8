/*
 * Runs stored records of different ages and shapes through the normalizer and compares only the
 * fields that each case names, so other defaults can change without breaking it. A second test
 * covers how a product's picture is picked and its price written.
 */
import { expect, it } from 'vitest'
import { normalizeProductShowcase } from './productShowcase'
import { formatProductPrice, getPrimaryProductImage } from './showcaseProduct'

it.each([
  ['nothing', null, { mode: 'single', products: [], layout: { placement: 'right', showPricing: true } }],
  [
    'the flat fields of an older record',
    { products: [], productName: 'Mug', price: '24', buyUrl: ' https://example.com ', image: 'a.png' },
    {
      name: 'Mug',
      products: [
        { id: 'prod_1', price: 24, ctaUrl: 'https://example.com', images: [{ url: 'a.png', alt: 'Mug' }] },
      ],
    },
  ],
  [
    'two products',
    { currency: 'EUR', products: [{}, { stock: 0 }] },
    { mode: 'grid', products: [{ currency: 'EUR' }, { id: 'prod_2', inventory: 0 }] },
  ],
  [
    'a layout given as text',
    { layout: 'carousel', position: 'left' },
    { mode: 'carousel', layout: { placement: 'left' } },
  ],
  [
    'snake case and numbers out of range',
    {
      show_prices: false,
      layout: { image_scale: 200, autoHideSeconds: -5, size: 'huge' },
      branding: { text_color: '#000000' },
    },
    {
      layout: { showPricing: false, imageScale: 140, autoHideSeconds: 0, size: 'standard' },
      branding: { textColor: '#000000' },
    },
  ],
])('reads a showcase from %s', (_, stored, read) => {
  expect(normalizeProductShowcase(stored)).toMatchObject(read)
})

it('finds the picture and writes the price of a product', () => {
  // The empty record has no address and is dropped. 'a.png' stands second in the list, so it is
  // not primary by position, and the explicit mark on 'b.png' decides.
  expect(getPrimaryProductImage({ images: [{}, 'a.png', { src: 'b.png', is_primary: true }] })?.url).toBe(
    'b.png',
  )
  // A price of 0 is a real price and reads as free, while a missing one gives an empty text.
  const products = [{ price: 24 }, { price: 24, currency: 'EUR' }, { price: 0 }, {}]
  expect(products.map(formatProductPrice)).toEqual(['$24.00', 'EUR 24.00', 'Free', ''])
})
