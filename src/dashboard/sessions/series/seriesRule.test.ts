/*
 * Checks series dates in two ways: whole occurrence lists against those rrule builds from the same
 * rule, and the form checks against fixed cases. rrule gets local times labelled as UTC, while
 * seriesOccurrencesBetween returns real instants, so both are cut to wall-clock minutes before
 * they are compared.
 */
import rrule from 'rrule'
import { describe, expect, it } from 'vitest'
import { isoToZonedLocal } from '@/lib/time/wallClock'
import { isFutureSeriesDate, isSameOpenSeries, seriesOccurrencesBetween } from './seriesRule'

const RULES = {
  daily: 'FREQ=DAILY',
  weekly: 'FREQ=WEEKLY',
  biweekly: 'FREQ=WEEKLY;INTERVAL=2',
  monthly: 'FREQ=MONTHLY',
  monthly_last_day: 'FREQ=MONTHLY;BYMONTHDAY=-1',
}
/**
 * Lord Howe shifts its clocks by only half an hour, and Kolkata not at all.
 */
const ZONES = ['America/New_York', 'Europe/London', 'Australia/Lord_Howe', 'Asia/Kolkata']

/** What clocks show at an instant, by the runtime's own zone data. */
const clockAt = (instant: Date, timeZone: string) =>
  instant.toLocaleString('sv-SE', { timeZone }).replace(' ', 'T').slice(0, 16)

describe('a series, judged by an iCalendar library over two years of clock changes', () => {
  it.each(Object.entries(RULES))('%s', (frequency, rule) => {
    for (const timezone of ZONES) {
      // The 31st is missing from some months; 23:30 in New York is already the next day in UTC.
      for (const start of ['2027-01-31T09:00', '2027-03-08T23:30']) {
        // 22 March is two weeks after 8 March, so it drops a weekly or biweekly meeting; 31 March
        // drops a monthly one begun on 31 January.
        const excludedDates = ['2027-03-22', '2027-03-31']
        const series = {
          recurringEvent: true,
          frequency,
          timezone,
          scheduled_start: start,
          recurrenceEndDate: '2028-12-31',
          excludedDates,
        }
        // "2027-01-31T09:00" becomes "20270131T090000Z"; the Z keeps clock changes out of rrule's
        // sums.
        const stamp = (local: string) => `${local.replaceAll(/[-:]/g, '')}00Z`
        const judge = rrule.rrulestr(
          [
            `DTSTART:${stamp(start)}`,
            `RRULE:${rule};UNTIL=20281231T235959Z`,
            ...excludedDates.map((day) => `EXDATE:${stamp(day + start.slice(10))}`),
          ].join('\n'),
        )
        // The window is wider than the series, so recurrenceEndDate alone must end it.
        const ours = seriesOccurrencesBetween(series, Date.UTC(2026, 0), Date.UTC(2030, 0)) ?? []
        expect(ours.map((instant) => clockAt(instant, timezone))).toEqual(
          judge.all().map((time) => time.toISOString().slice(0, 16)),
        )
      }
    }
  })
})

describe('a series in a form', () => {
  const form = {
    recurringEvent: true,
    frequency: 'weekly',
    timezone: 'America/New_York',
    scheduled_start: '2027-03-01T09:00',
    endDate: '',
    excludedDates: ['2027-03-22'],
  }
  // 09:30 in New York, half an hour after that day's meeting began.
  const now = Date.parse('2027-03-08T14:30:00Z')

  it.each([
    ['2027-03-15', true, 'a later meeting'],
    ['2027-03-01', false, 'the first meeting'],
    ['2027-03-08', false, 'today, begun'],
    ['2027-03-16', false, 'a day without a meeting'],
    ['2027-03-22', false, 'cancelled already'],
  ])('can cancel %s: %s (%s)', (day, expected) => expect(isFutureSeriesDate(form, day, now)).toBe(expected))

  it('needs no last day only while an endless series is left as it is', () => {
    // Without a stored frequency the series counts as weekly, so the form matches until it says
    // daily.
    const stored = { recurringEvent: true, timezone: form.timezone, series_start: '2027-03-01T14:00:00Z' }
    expect(isoToZonedLocal(stored.series_start, form.timezone)).toBe(form.scheduled_start)
    expect(isSameOpenSeries(stored, form)).toBe(true)
    expect(isSameOpenSeries(stored, { ...form, frequency: 'daily' })).toBe(false)
    expect(isSameOpenSeries({ ...stored, recurrenceEndDate: '2027-06-01' }, form)).toBe(false)
  })
})
