/*
 * Pins the text of an event's start for a visitor in New York, with the clock frozen so that a
 * March 2025 date counts as this year.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { formatEventTimeForVisitor } from './eventTime'

// Midnight UTC on January 2 is already 2025 in every device zone, which matters because the year
// is compared by the device's own calendar.
beforeEach(() => vi.useFakeTimers({ now: new Date('2025-01-02T00:00:00Z') }))
afterEach(() => vi.useRealTimers())

const START = '2025-03-04T14:30:00Z'
const inNewYork = { visitorTimeZone: 'America/New_York' }

// Bogota shows the same day and clock as New York, so one time is enough; an unknown zone falls
// back to the visitor's.
it.each([
  ['America/New_York', 'Tuesday, March 4 · 9:30 AM EST'],
  ['America/Bogota', 'Tuesday, March 4 · 9:30 AM EST'],
  ['not a zone', 'Tuesday, March 4 · 9:30 AM EST'],
  ['Europe/Paris', 'Tuesday, March 4 · 9:30 AM EST — event time · 3:30 PM GMT+1'],
  ['Pacific/Auckland', 'Tuesday, March 4 · 9:30 AM EST — event time · Wednesday, March 5 · 3:30 AM GMT+13'],
])('shows an event of %s to a visitor in New York', (zone, expected) => {
  // Intl may put a narrow no-break space before AM and PM.
  expect(formatEventTimeForVisitor(START, zone, inNewYork).replaceAll('\u202f', ' ')).toBe(expected)
})

it('names the year of an event that is not this year, and says nothing for no date', () => {
  const options = { ...inNewYork, weekday: 'short' } as const
  expect(formatEventTimeForVisitor('2026-03-04T14:30:00Z', null, options)).toContain('Wed, March 4, 2026 · ')
  expect(formatEventTimeForVisitor('soon', 'Asia/Tokyo')).toBe('')
})
