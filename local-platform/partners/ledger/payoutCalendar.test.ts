/*
 * Checks payout dates and week starts at the edges where they change, with fixed UTC times, so the
 * results don't depend on the day or time zone of the test run.
 */
import { expect, it } from 'vitest'
import { runAfter, runFor, weekOf } from './payoutCalendar'

// A minute decides the run: 12 January 23:59 is still paid on the 15th, midnight falls to the
// 30th, a Saturday, so payment is on Friday the 29th.
it.each([
  ['referral', '2026-12-27T00:00Z', '2027-01-15', '2027-01-15'],
  ['referral', '2027-01-12T23:59Z', '2027-01-15', '2027-01-15'],
  ['referral', '2027-01-13T00:00Z', '2027-01-30', '2027-01-29'],
  ['referral', '2027-05-01T00:00Z', '2027-05-15', '2027-05-14'],
  ['referral', '2027-05-26T23:59Z', '2027-05-30', '2027-05-31'],
  ['referral', '2027-07-31T00:00Z', '2027-08-15', '2027-08-16'],
  ['referral', '2027-02-20T00:00Z', '2027-03-01', '2027-03-01'],
  ['studio', '2027-09-27T00:00Z', '2027-10-30', '2027-10-29'],
  ['studio', '2028-02-05T00:00Z', '2028-03-01', '2028-03-01'],
] as const)('pays a %s request of %s in the run of %s, on %s', (program, at, runDate, payDate) => {
  expect(runFor(program, Date.parse(at))).toMatchObject({ runDate, payDate })
})

it('reviews between the window and the payment, and leaves no day between two windows', () => {
  const run = runFor('referral', Date.parse('2027-01-20'))
  expect(run).toMatchObject({ windowEnd: '2027-01-26', reviewStart: '2027-01-27', reviewEnd: '2027-01-28' })
  expect(runAfter('referral', run)).toMatchObject({ windowStart: '2027-01-27', runDate: '2027-02-15' })
})

// Sunday 8 March goes back six days to the 2nd; Monday stays.
it('begins a week on Monday', () => {
  const weeks = ['2026-03-08T23:59Z', '2026-03-09T00:00Z'].map((at) => weekOf(Date.parse(at)))
  expect(weeks).toEqual(['2026-03-02', '2026-03-09'])
})
