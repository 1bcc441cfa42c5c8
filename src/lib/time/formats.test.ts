/*
 * Checks each form of a moment in English and Spanish against one instant, and the clocks and
 * words for a length against a few edge values.
 */
import { expect, it } from 'vitest'
import { enterLocaleScope } from '../language/activeLocale'
import * as formats from './formats'

const TIME = '2025-03-04T14:05:09Z'
const timeZone = 'UTC'

it.each([
  [formats.formatShortDay, 'Mar 4', '4 mar'],
  [formats.formatDay, 'Mar 4, 2025', '4 mar 2025'],
  [formats.formatTimeOfDay, '2:05 PM', '14:05'],
  [formats.formatEvenTimeOfDay, '02:05 PM', '14:05'],
  [formats.formatMoment, 'Mar 4, 2:05 PM', '4 mar, 14:05'],
  [formats.formatLongDayTime, 'March 4, 2025 at 2:05 PM', '4 de marzo de 2025 a las 14:05'],
  [formats.formatZonedDayTime, 'Mar 4, 2025, 2:05 PM UTC', '4 mar 2025, 14:05 UTC'],
])('writes a time in the words of the interface (%#)', (format, english, spanish) => {
  expect(format(TIME, { timeZone, english: 'en-US' })).toBe(english)
  // The number 0 counts as no time here, not as the start of 1970.
  expect([undefined, '', 0, 'soon', {}].map((value) => format(value))).toEqual(['', '', '', '', ''])
  // Intl throws for an unknown zone; the formatter catches that and gives an empty text.
  expect(format(TIME, { timeZone: 'Mars/Olympus_Mons' })).toBe('')
  const leave = enterLocaleScope({ depth: 1, locale: 'es' })
  // The `english` option only picks a kind of English, so Spanish must win over it.
  expect(format(TIME, { timeZone, english: 'en-US' })).toBe(spanish)
  leave()
})

it('writes a length as a clock, or in words', () => {
  // 65.9 is cut to 65 seconds, and 4503 is 1 hour, 15 minutes and 3 seconds, which the minute
  // clock keeps as 75:03.
  const lengths = [undefined, -1, NaN, 65.9, 4503]
  expect(lengths.map(formats.formatPlaybackTime)).toEqual(['0:00', '0:00', '0:00', '1:05', '1:15:03'])
  expect(lengths.map(formats.formatElapsedClock)).toEqual(['00:00', '00:00', '00:00', '01:05', '1:15:03'])
  expect(lengths.map(formats.formatMinuteClock)).toEqual(['0:00', '0:00', '0:00', '1:05', '75:03'])
  // These values are minutes, not seconds: 125 is 2 × 60 + 5.
  expect([undefined, 59.4, 125].map(formats.formatMinutes)).toEqual(['0m', '59m', '2h 5m'])
})
