import { expect, test } from 'vitest'
import { findMoment } from './timeOfDay'

/** A Tuesday, at two in the afternoon. */
const NOW = new Date(2026, 11, 29, 14, 0)

test.each([
  ['countdown to Friday 18:00', '2027-01-01 18:00'],
  ['offer ends Friday at 6pm', '2027-01-01 18:00'],
  ['cuenta atrás hasta el viernes a las 18:00', '2027-01-01 18:00'],
  ['contagem regressiva para sexta às 18h30', '2027-01-01 18:30'],
  ['countdown to Sunday at 8', '2027-01-03 08:00'],
  ['countdown to next Tuesday 3 pm', '2027-01-05 15:00'],
  ['countdown to 18:00', '2026-12-29 18:00'],
  ['countdown to 3:15', '2026-12-29 15:15'],
  ['countdown to 09:30', '2026-12-30 09:30'],
  ['countdown until half past six', '2026-12-29 18:30'],
  ['countdown until quarter to five', '2026-12-29 16:45'],
  ['countdown until six pm tomorrow', '2026-12-30 18:00'],
  ['countdown to midnight', '2026-12-30 00:00'],
  ['countdown to Dec 31 at 23:59', '2026-12-31 23:59'],
  ['our launch on January 15', '2027-01-15 00:00'],
  ['countdown to 31/12 20:00', '2026-12-31 20:00'],
  // Lengths, and days that are only spoken of.
  ['set a 2:30 timer', null],
  ['countdown from 10:00', null],
  ['timer for the Friday quiz', null],
  ['masterclass at 49.90', null],
])('"%s" names %s', (request, expected) => {
  const at = findMoment(request, NOW)?.at
  const two = (value: number) => String(value).padStart(2, '0')
  const written =
    at &&
    `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())} ${two(at.getHours())}:${two(at.getMinutes())}`
  expect(written ?? null).toBe(expected)
})
