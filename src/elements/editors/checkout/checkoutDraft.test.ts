/*
 * Checks the rules that decide whether a checkout can be paid, when it asks for an address and
 * which price its preview shows. Drafts are built with `readCheckoutDraft` from partial records,
 * so each case names only what matters to it.
 */
import { expect, it } from 'vitest'
import { askingWhereTo, fieldsFor } from '../../records/selling/checkout'
import { asSoldNow, findCheckoutFault, LACKS_PAYPAL_EMAIL, readCheckoutDraft } from './checkoutDraft'

/**
 * Compared by exact value, so it has to match the wording in `findCheckoutFault`.
 */
const NO_WAY_TO_PAY = 'Turn on at least one way to pay.'
/**
 * With an empty `config`, the PayPal method has neither a seller's email nor a link.
 */
const [byHand, payPal] = ['manual', 'paypal'].map((type) => ({ type, enabled: true, config: {} }))

// Each row gives the title, whether the platform offers PayPal, the methods and the expected
// error; undefined means no fault. In the second row PayPal is left out of the count and the
// manual method remains; in the third nothing remains.
it.each([
  ['offered, needs a seller', true, [byHand, payPal], LACKS_PAYPAL_EMAIL],
  ['not offered, has no field that could be filled in', false, [byHand, payPal], undefined],
  ['not offered, is no way to pay', false, [payPal], NO_WAY_TO_PAY],
  [
    'not offered, takes payments by a link',
    false,
    [{ ...payPal, config: { checkoutUrl: 'https://pay.example.com' } }],
    undefined,
  ],
])('PayPal, where it is %s', (_, hasPayPal, paymentMethods, error) => {
  // The product has a name and a price because product faults are found first and would hide the
  // payment error.
  const draft = readCheckoutDraft({ products: [{ name: 'Course', price: 5 }], paymentMethods })
  expect(findCheckoutFault(draft, { hasPayPal })?.error).toBe(error)
})

/**
 * These two come first in every form below, so `slice(2)` leaves just the fields that follow them.
 */
const CONTACT = ['email', 'name'].map((name) => ({ id: name, name, label: name, type: 'text' }))
const OWN_FIELD = { id: 'field1', label: 'Where to?', type: 'text' }
it.each([
  ['charges shipping', { pricing: { shippingEnabled: true } }, [], ['shipping_address']],
  ['sells a mug', { products: [{ name: 'Mug', type: 'physical' }] }, [], ['shipping_address']],
  ['sells a course', { products: [{ name: 'Course' }] }, [], []],
  [
    'asks something else, which may be the address,',
    { pricing: { shippingEnabled: true } },
    [OWN_FIELD],
    ['field1'],
  ],
])('a checkout that %s asks for what is needed to send it', (_, content, more, expected) => {
  const draft = askingWhereTo(readCheckoutDraft({ ...content, formFields: [...CONTACT, ...more] }))
  // Applies the rule once and then again to its own result: the second pass must not add another
  // address field.
  const asked = [draft, askingWhereTo(draft)].map(({ formFields }) => formFields.slice(2).map(({ id }) => id))
  expect(asked).toEqual([expected, expected])
  // Puts the default products and pricing back but keeps the form. The added address field must go
  // again, while a field of the user's own stays: 2 + 0 or 2 + 1 fields.
  const { formFields } = askingWhereTo({ ...draft, ...readCheckoutDraft({}), formFields: draft.formFields })
  expect(formFields).toHaveLength(2 + more.length)
})

it('asks nobody for an address once the host has taken out what was sent', () => {
  const [mug, book] = readCheckoutDraft({
    products: [{ name: 'Mug', type: 'physical' }, { name: 'Book' }],
  }).products
  const draft = askingWhereTo({ ...readCheckoutDraft({}), products: [mug!, book!] })
  // The list is passed both as the draft's products and as the ones being bought, as if the book
  // were all that is left.
  const idsFor = (products: typeof draft.products) =>
    fieldsFor({ ...draft, products }, products).map(({ id }) => id)
  expect(idsFor([mug!, book!])).toContain('shipping_address')
  expect(idsFor([book!])).not.toContain('shipping_address')
})

it('the preview has the price that the catalog has now', () => {
  const products = [
    { name: 'Kit', price: 50, productId: 'kit' },
    { name: 'Call', price: 9 },
  ]
  // The linked kit goes from 50 to the catalog's 40; the call has no `productId` and keeps its 9.
  const sold = asSoldNow(readCheckoutDraft({ products }), [{ _id: 'kit', name: 'Kit', price: 40 }])
  expect(sold.products.map(({ price }) => price)).toEqual([40, 9])
})
