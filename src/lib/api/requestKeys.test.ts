/*
 * Checks that equal input finds its request key again, whatever the order of its fields, until
 * that input is forgotten.
 */
import { expect, it } from 'vitest'
import { createRequestKeys } from '@/lib/api/requestKeys'

it('keeps the key of a request until its input changes or it was confirmed', () => {
  const refunds = createRequestKeys('refund')
  const first = refunds.keyFor({ order: 'o1', cents: 500 })
  expect(first).toMatch(/^refund:[0-9a-f-]{36}$/)
  expect(refunds.keyFor({ cents: 500, order: 'o1' })).toBe(first)
  expect(refunds.keyFor({ order: 'o1', cents: 501 })).not.toBe(first)
  // Asking for 501 cents in between displaced nothing, since each input has its own entry.
  expect(refunds.keyFor({ order: 'o1', cents: 500 })).toBe(first)
  refunds.forget({ order: 'o1', cents: 500 })
  expect(refunds.keyFor({ order: 'o1', cents: 500 })).not.toBe(first)
})
