/*
 * Checks a repeating series through its two searches, one forward and one backward from an
 * instant. A helper walks a series both ways and demands the same list, so the rows name only the
 * expected starts. The occurrences keep their time of day in the zone, which is why their UTC
 * hours shift when daylight saving changes.
 */
import { expect, it } from 'vitest'
import { createRecurrence, type RecurrenceFrequency, type RecurrenceRule } from './recurrence'

const NEW_YORK = 'America/New_York'
const instant = Date.parse

/** The first occurrences, and the same ones walked backwards. */
function occurrences(rule: RecurrenceRule, count: number): string[] {
  const { atOrAfter, atOrBefore } = createRecurrence(rule)
  const found: number[] = []
  // Both searches include the instant they are given, so one millisecond past a hit is what leads
  // to the next occurrence.
  for (let next = atOrAfter(rule.start); next !== null && found.length < count; next = atOrAfter(next + 1)) {
    found.push(next)
  }
  const back: number[] = []
  // This walk has no count: it ends only at null, and so also proves that nothing is found before
  // the first occurrence.
  for (let last = atOrBefore(found.at(-1) ?? 0); last !== null; last = atOrBefore(last - 1))
    back.unshift(last)
  expect(back).toEqual(found)
  return found.map((time) => new Date(time).toISOString().slice(0, 16))
}

// From January 31, `monthly` skips February and April, which have no 31st. With `monthly_last_day`
// a start on January 15 is no occurrence itself; the series opens on January 31.
it.each<[RecurrenceFrequency, string, string[]]>([
  // 09:00 on the clocks of New York, before and after they change.
  ['weekly', '2025-03-03T14:00Z', ['2025-03-03T14:00', '2025-03-10T13:00', '2025-03-17T13:00']],
  ['daily', '2025-11-01T13:00Z', ['2025-11-01T13:00', '2025-11-02T14:00', '2025-11-03T14:00']],
  ['biweekly', '2025-06-02T13:00Z', ['2025-06-02T13:00', '2025-06-16T13:00', '2025-06-30T13:00']],
  ['monthly', '2025-01-31T14:00Z', ['2025-01-31T14:00', '2025-03-31T13:00', '2025-05-31T13:00']],
  ['monthly_last_day', '2025-01-15T14:00Z', ['2025-01-31T14:00', '2025-02-28T14:00', '2025-03-31T13:00']],
  ['monthly_last_day', '2024-01-31T14:00Z', ['2024-01-31T14:00', '2024-02-29T14:00', '2024-03-31T13:00']],
])('%s from %s', (frequency, start, expected) => {
  expect(occurrences({ start: instant(start), timeZone: NEW_YORK, frequency }, 3)).toEqual(expected)
})

it('leaves out excluded days and ends with its last day, by the calendar of its zone', () => {
  // 21:00 in New York is the next day in UTC.
  const rule = { start: instant('2025-06-02T01:00Z'), timeZone: NEW_YORK, frequency: 'daily' } as const
  // The excluded June 2 is New York's, so it removes the occurrence at 01:00 UTC on June 3. "some
  // day" parses to NaN and matches no day.
  const excludedDays = ['2025-06-02', 'some day']
  // The last day counts to its end: 21:00 on June 4 in New York is 01:00 UTC on June 5, so the
  // series stops after three.
  expect(occurrences({ ...rule, lastDay: '2025-06-04', excludedDays }, 9)).toEqual([
    '2025-06-02T01:00',
    '2025-06-04T01:00',
    '2025-06-05T01:00',
  ])
})

it('finds both neighbors of any instant, long before and long after the series, too', () => {
  const rule = { start: instant('2025-06-02T10:00Z'), timeZone: 'UTC', frequency: 'weekly' } as const
  const { atOrAfter, atOrBefore } = createRecurrence({ ...rule, lastDay: '2025-06-16' })
  const day = (time: number | null) => time && new Date(time).toISOString().slice(0, 10)
  const around = (time: string) => [day(atOrBefore(instant(time))), day(atOrAfter(instant(time)))]
  expect(around('1999-01-01T00:00Z')).toEqual([null, '2025-06-02'])
  expect(around('2025-06-09T10:00Z')).toEqual(['2025-06-09', '2025-06-09'])
  expect(around('2025-06-09T10:01Z')).toEqual(['2025-06-09', '2025-06-16'])
  expect(around('2999-01-01T00:00Z')).toEqual(['2025-06-16', null])
  // NaN must end both searches: going forward `!(time <= end)` is true for it, and going backward
  // `index >= 0` is false.
  expect([atOrAfter(NaN), atOrBefore(NaN)]).toEqual([null, null])
})

it('finds the occurrence of now also for a start that somebody has mistyped', () => {
  // Year 1 would become 1901 if the months were built with `Date.UTC`.
  const start = Date.parse('0001-01-31T10:00:00Z')
  const { atOrBefore, atOrAfter } = createRecurrence({ start, timeZone: 'UTC', frequency: 'monthly' })
  const now = Date.parse('2025-02-10T00:00:00Z')
  const found = [atOrBefore(now), atOrAfter(now)].map((time) => new Date(time ?? 0).toISOString())
  // The search jumps by the count of months, 24,289 from January of year 1 to February 2025, and
  // tries only the steps around it. February has no 31st, so the neighbors are January and March.
  expect(found).toEqual(['2025-01-31T10:00:00.000Z', '2025-03-31T10:00:00.000Z'])
})
