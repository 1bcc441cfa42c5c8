/*
 * Checks that a form built from the account is completed with what the same owner entered earlier,
 * using the memory that `prefill.ts` keeps in its module.
 */
import { expect, it } from 'vitest'
import type { HostSigningDefaults } from '@protocol/contracts/savedSignatures'
import { entryKeyOf } from '../signing/dialog/signingForm'
import { field } from '../signing/testing/fakeSigning'
import { enteredIn } from './planSignature'
import { buildHostSigningPrefill, rememberForm, withRemembered } from './prefill'

it('fills fields from the account, and the others with what their owner entered last time', () => {
  const company = { ...field('company', 'text', true), label: 'Company' }
  const office = { ...field('office', 'text'), label: 'Office' }
  const terms = {
    fields: [company, office],
    recipientRoleId: company.roleId,
    signatureMethod: 'either' as const,
  }
  // The metadata links only the company field to the account, so the office field starts empty.
  // The cast allows leaving out account details that this case does not need.
  const defaults = {
    user: { name: 'Hana', email: 'hana@example.com', companyName: 'Acme Ltd' },
    profile: { entries: [] },
    fieldMetadata: { company: { hostDetail: 'company' } },
  } as unknown as HostSigningDefaults
  const filled = buildHostSigningPrefill(defaults, terms, 'UTC')
  // The host types 'Lisbon' by hand. It is remembered under the field's type and label, here
  // `text:office`, and for this owner only.
  rememberForm('hana', terms, { ...filled, entries: { ...filled.entries, [entryKeyOf(office)]: 'Lisbon' } })
  // The second form is built from scratch, so 'Lisbon' can only come from the memory; the company
  // is already filled and stays.
  const next = withRemembered('hana', terms, buildHostSigningPrefill(defaults, terms, 'UTC'))
  expect(terms.fields.map((one) => enteredIn(one, next))).toEqual(['Acme Ltd', 'Lisbon'])
})
