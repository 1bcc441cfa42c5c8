import { expect, it } from 'vitest'
import { findCheckoutFault, LACKS_PAYPAL_EMAIL, readCheckoutDraft, withShipping } from './checkoutDraft'

const NO_WAY_TO_PAY = 'Turn on at least one way to pay.'
const [byHand, payPal] = ['manual', 'paypal'].map((type) => ({ type, enabled: true, config: {} }))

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
  const draft = readCheckoutDraft({ products: [{ name: 'Course', price: 5 }], paymentMethods })
  expect(findCheckoutFault(draft, { hasPayPal })?.error).toBe(error)
})

const CONTACT = ['email', 'name'].map((name) => ({ id: name, name, label: name, type: 'text' }))
it.each([
  ['asks for the address', CONTACT, ['email', 'name', 'shipping_address']],
  [
    'asks for nothing more than its host, whose field may be the address',
    [...CONTACT, { id: 'field1', label: 'Where to?', type: 'text' }],
    ['email', 'name', 'field1'],
  ],
])('a checkout that charges shipping %s', (_, formFields, expected) => {
  const draft = readCheckoutDraft({ formFields })
  const idsOf = (one: typeof draft) => one.formFields.map(({ id }) => id)
  const charging = { ...draft, ...withShipping(draft, true) }
  expect(idsOf(charging)).toEqual(expected)
  expect(idsOf({ ...charging, ...withShipping(charging, false) })).toEqual(idsOf(draft))
})
