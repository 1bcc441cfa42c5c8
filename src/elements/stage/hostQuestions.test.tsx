/*
 * Renders the same host question in a lead form and in a checkout, and checks that both treat it
 * alike. A question never becomes a password or hidden field, and a label that asks for a password
 * brings a note about who reads the answer.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { createLeadCaptureField } from '../records/lead-form/leadCaptureTemplates'
import { readCheckout } from '../records/selling/checkout'
import { CheckoutFormFieldInput } from './checkout/panel/CheckoutFormFieldInput'
import { LeadCaptureFieldInput } from './lead-form/LeadCaptureFieldInput'

it.each([
  ['password', 'text'],
  ['hidden', 'text'],
  ['phone', 'tel'],
  ['email', 'email'],
])('a host’s question of type "%s" is a field of type "%s"', (type, shown) => {
  const question = { id: 'code', name: 'code', label: 'Your code', type }
  // The reader may drop a question. Then only one input would be rendered, and the comparison with
  // two would fail.
  const [asked] = readCheckout({ formFields: [question] }).formFields
  const { container } = render(
    <>
      <LeadCaptureFieldInput field={createLeadCaptureField(question)} size="" answer="" onChange={() => {}} />
      {asked && <CheckoutFormFieldInput field={asked} answer="" fault={null} onAnswer={() => {}} />}
    </>,
  )
  expect(Array.from(container.querySelectorAll('input'), (input) => input.type)).toEqual([shown, shown])
})

// The expected count is 2 because each form shows its own note.
it.each([
  ['Your Halvo password', 2],
  ['Contraseña', 2],
  ['Company', 0],
])('says under a question for "%s" who reads the answer: %i times', (label, count) => {
  const question = { id: 'code', name: 'code', label, type: 'text' }
  const [asked] = readCheckout({ formFields: [question] }).formFields
  const { container } = render(
    <>
      <LeadCaptureFieldInput field={createLeadCaptureField(question)} size="" answer="" onChange={() => {}} />
      {asked && <CheckoutFormFieldInput field={asked} answer="" fault={null} onAnswer={() => {}} />}
    </>,
  )
  // Without a match the result is null, which counts as zero notes here.
  expect(container.textContent?.match(/The host will read this/g) ?? []).toHaveLength(count)
})
