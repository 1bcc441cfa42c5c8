/*
 * Checks how recorded dates, times and lengths turn into labels, mostly with tables that pair an
 * input with its words. Unreadable input stands beside the good cases, because the formatters
 * answer it with a fallback instead of an error. The last test covers which section of the page is
 * chosen.
 */
import { expect, test } from 'vitest'
import { translate } from '@/lib/language/translate'
import { chooseSessionSection } from '../sessionSections'
import { formatRelativeDay, formatSessionLength, formatSessionTime, formatTimeLabel } from './sessionLabels'

/**
 * Locale formatting may put a narrow no-break space before "PM"; this makes it a plain one, as
 * typed in the tables.
 */
const plain = (words: string) => words.replace(/\s/g, ' ')

// "13:00 PM" ignores its marker because the hour is above 12, while "2.30 pm" is kept because a
// dot is accepted only without a marker.
test.each([
  ['14h30', '2:30 PM'],
  ['14.30', '2:30 PM'],
  ['2h30 pm', '2:30 PM'],
  ['12:15 AM', '12:15 AM'],
  ['13:00 PM', '1:00 PM'],
  ...['24:00', '7:60', 'noon', '2.30 pm'].map((kept) => [kept, kept]),
])('the time %s reads %s', (written, shown) => expect(plain(formatTimeLabel(written))).toBe(shown))

test.each([
  ['01/15/2025', 'America/New_York', '2:30 PM EST'],
  ['Jul 15, 2025', 'America/New_York', '2:30 PM EDT'],
  ['some day', 'America/New_York', '2:30 PM America/New_York'],
  ['01/15/2025', 'Mars/Olympus', '2:30 PM · Timezone not recorded'],
])('a start on %s in %s reads %s', (startDate, timezone, shown) =>
  expect(plain(formatSessionTime({ startDate, startTime: '14:30', timezone }, translate))).toBe(shown),
)

// Partial units are rounded down: 29 days are 4 weeks and 364 days are 12 months.
test.each([
  [-1, 'Upcoming'],
  [1, 'Yesterday'],
  [7, '1 week ago'],
  [29, '4 weeks ago'],
  [30, '1 month ago'],
  [364, '12 months ago'],
  [365, '1 year ago'],
])('%i days back read %s', (days, shown) =>
  expect(formatRelativeDay(new Date(1e12), translate, 1e12 + days * 86_400_000)).toBe(shown),
)

test('an unknown length is not shown', () =>
  expect(['0', '', 125].map((duration) => formatSessionLength({ duration }))).toEqual(['', '', '2h 5m']))

test('whoever may not schedule gets the history', () =>
  expect([true, false].map((may) => chooseSessionSection('new-session', may).current.id)).toEqual([
    'CREATE',
    'MEETING_HISTORY',
  ]))
