/*
 * Checks how typed amounts reach a form's state and what the editors make of them. A small form
 * holds the value, as an editor would, so the fields are tested together with their parent's
 * updates. An unreadable price must arrive as NaN and then be refused by the checkout, showcase
 * and auction checks alike.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it } from 'vitest'
import { priceFaults } from '../editors/auction/auctionSteps'
import { findCheckoutFault, readCheckoutDraft } from '../editors/checkout/checkoutDraft'
import { NumberField } from '../editors/shared/controls'
import { findShowcaseFault, readShowcaseDraft } from '../editors/showcase/showcaseDraft'
import { readAuction } from '../records/auction/auction'
import { AmountField, UNREADABLE_AMOUNT } from './AmountField'

// Forms left mounted would give the label query several matches.
afterEach(cleanup)

/** Types into a price of 9, and returns what the form holds then. */
async function typeInto(field: 'price' | 'tax', typed: string): Promise<number | null> {
  // Each render of the form copies its state here, so after typing it holds the latest value.
  let held: number | null = null
  function Form() {
    const [value, setValue] = useState<number | null>(9)
    held = value
    return field === 'price' ? (
      <AmountField label="Amount" currency="USD" value={value} onChange={setValue} />
    ) : (
      <NumberField label="Amount" unit="%" max={100} step={0.01} value={value ?? 0} onChange={setValue} />
    )
  }
  render(<Form />)
  // The field starts at 9, so without clearing the typed text would be added to that.
  await userEvent.clear(screen.getByLabelText('Amount'))
  await userEvent.type(screen.getByLabelText('Amount'), typed)
  return held
}

it('gives nothing away for a price that it cannot read: no editor saves one', async () => {
  const price = await typeInto('price', '19.99 (incl. 20% VAT)')
  expect(price).toBeNaN()
  cleanup()
  render(<AmountField label="Amount" currency="USD" value={price} onChange={() => {}} />)
  expect(screen.getByText(/Enter an amount like/)).toBeTruthy()

  const paymentMethods = [{ type: 'manual', enabled: true }]
  const checkout = readCheckoutDraft({ products: [{ name: 'Course', price: 5 }], paymentMethods })
  const hasPayPal = false
  // With a price of 5 the draft has no fault, so the one expected below comes from the NaN alone.
  expect(findCheckoutFault(checkout, { hasPayPal })).toBeNull()
  const products = checkout.products.map((product) => ({ ...product, price: price! }))
  const showcase = readShowcaseDraft({ products: [{ name: 'Course', price: 5, ctaType: 'none' }] })
  const shown = showcase.products.map((product) => ({ ...product, price: price! }))
  expect([
    findCheckoutFault({ ...checkout, products }, { hasPayPal })?.error,
    findShowcaseFault({ ...showcase, products: shown })?.error,
    priceFaults({ ...readAuction({}), reserve_price: price }).reserve_price,
  ]).toEqual([UNREADABLE_AMOUNT, UNREADABLE_AMOUNT, UNREADABLE_AMOUNT])
})

// The unit may be typed along, and a comma counts as the decimal sign.
it.each([
  ['19 %', 19],
  ['8,1%', 8.1],
  ['7.5', 7.5],
])('takes a tax of "%s" as its unit reads', async (typed, tax) => {
  expect(await typeInto('tax', typed)).toBe(tax)
})
