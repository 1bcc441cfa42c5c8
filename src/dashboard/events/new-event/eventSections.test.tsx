/*
 * Checks the hints and placeholders that the repeat fields derive from the form's values. Each
 * case lays a few values over the defaults of a new event, renders the fields with a setter that
 * does nothing, and looks for a text. Nothing is clicked or saved here.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { newEventDefaults } from './eventFormState'
import { RepeatFields } from './eventSections'

afterEach(cleanup)

it.each([
  ['', '12'],
  ['2027-06-30', 'Optional'],
])('promises no series without an end: with "%s" as its last day the number is %s', (ends_on, number) => {
  const values = { ...newEventDefaults('UTC'), is_recurring: true, ends_on }
  render(<RepeatFields values={values} set={() => {}} />)
  expect(screen.getByLabelText('Number of events')).toHaveProperty('placeholder', number)
  expect(screen.queryByText('No end date')).toBeNull()
})

// The 28th exists in each month, so only later days bring the hint, and only for a monthly series.
it.each([
  ['2027-01-28', 'monthly', false],
  ['2027-01-31', 'monthly', true],
  ['2027-01-31', 'weekly', false],
])('from %s, %s, it says that months are left out: %s', (date, frequency, isTold) => {
  const values = { ...newEventDefaults('UTC'), is_recurring: true, date, frequency }
  render(<RepeatFields values={values} set={() => {}} />)
  expect(screen.queryByText('Months without this day are left out.') !== null).toBe(isTold)
})

// 10 February 2027 is weekday 3: the days 2 and 4 lack it, day 3 matches it, and an empty choice
// brings no hint.
it.each([
  [[], false],
  [[2, 4], true],
  [[3], false],
])('from a Wednesday on, each week on %j, it says that the first one is on that day: %s', (days, isTold) => {
  const repeats = { is_recurring: true, date: '2027-02-10', days_of_week: days }
  render(<RepeatFields values={{ ...newEventDefaults('UTC'), ...repeats }} set={() => {}} />)
  expect(screen.queryByText(/^The first event is on the date above/) !== null).toBe(isTold)
})
