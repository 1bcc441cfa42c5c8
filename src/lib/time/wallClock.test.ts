/*
 * Pins how texts without an offset are read on a zone's clocks and written back, how an instant
 * moves by whole days there, and which zone names of records are accepted. Several cases stand at
 * New York's clock changes of 2025: on March 9 the hour from 02:00 is skipped, and on November 2
 * the hour from 01:00 comes twice.
 */
import { describe, expect, it } from 'vitest'
import {
  isoToZonedLocal,
  normalizeZoneName,
  readZonedInstant,
  shiftDaysInZone,
  zonedLocalToIso,
  zonedLocalToIsoLenient,
} from './wallClock'

const NEW_YORK = 'America/New_York'

describe('the time of a form', () => {
  // A day alone means midnight in its zone, so it comes back with T00:00. An unknown zone is read
  // as UTC.
  it.each([
    ['2025-01-15T09:30', NEW_YORK, '2025-01-15T14:30:00.000Z'],
    ['2025-07-15T09:30', NEW_YORK, '2025-07-15T13:30:00.000Z'],
    ['2025-07-15', 'Asia/Kolkata', '2025-07-14T18:30:00.000Z'],
    // The first hour after each clock change, on both sides of the globe.
    ['2025-03-09T03:00', NEW_YORK, '2025-03-09T07:00:00.000Z'],
    ['2025-10-05T03:00', 'Australia/Sydney', '2025-10-04T16:00:00.000Z'],
    ['2025-01-15T09:30', 'Moon/Base', '2025-01-15T09:30:00.000Z'],
  ])('%s in %s is %s, and back', (text, zone, iso) => {
    expect(zonedLocalToIso(text, zone)).toBe(iso)
    expect(isoToZonedLocal(iso, zone)).toBe(text.includes('T') ? text : `${text}T00:00`)
  })

  it('becomes an hour earlier where a clock change skips it', () => {
    // 02:30 less the four hours of summer time is 06:30 UTC, when the clocks still show 01:30.
    expect(zonedLocalToIso('2025-03-09T02:30', NEW_YORK)).toBe('2025-03-09T06:30:00.000Z')
  })

  // The lenient reader carries what overflows, so month 13 of 2025 is January 2026 and hour 24 is
  // the next midnight; missing parts of the time count as zero.
  it.each([
    ['2025-13-01T10:00', null, '2026-01-01T10:00:00.000Z'],
    ['2025-01-01T24:00', null, '2025-01-02T00:00:00.000Z'],
    ['2025-01-01T', null, '2025-01-01T00:00:00.000Z'],
    ['2025-01-01T10', null, '2025-01-01T10:00:00.000Z'],
    ['soon', null, null],
    ['', null, null],
    [undefined, null, null],
  ])('%j is no time for a strict reader; a lenient one takes %j, %j', (text, strict, lenient) => {
    expect(zonedLocalToIso(text, 'UTC')).toBe(strict)
    expect(zonedLocalToIsoLenient(text, 'UTC')).toBe(lenient)
  })

  it.each(['', 'soon', null, undefined])('is empty for the instant %j', (instant) => {
    expect(isoToZonedLocal(instant, NEW_YORK)).toBe('')
  })
})

// A day here is not 24 hours: from 14:00 to 13:00 UTC is only 23, but it is 09:00 in New York both
// times.
it.each([
  ['2025-03-08T14:00:00Z', 1, '2025-03-09T13:00:00.000Z'],
  ['2025-03-09T13:00:00Z', -1, '2025-03-08T14:00:00.000Z'],
  // 01:30 exists twice on that night: the first one.
  ['2025-11-01T05:30:15Z', 1, '2025-11-02T05:30:15.000Z'],
  // 02:30 does not exist on that night.
  ['2025-03-08T07:30:15Z', 1, '2025-03-09T06:30:15.000Z'],
  ['soon', 1, null],
])('%s moved by %i days in New York is %s', (instant, days, expected) => {
  expect(shiftDaysInZone(instant, days, NEW_YORK)).toBe(expected)
})

// A text's own offset or Z wins over the zone, and a number is already an instant. A bare day is
// New York's midnight, 05:00 UTC, where `Date.parse` would take midnight UTC.
it.each([
  ['2025-01-15T09:30', '2025-01-15T14:30:00.000Z'],
  ['2025-01-15 09:30', '2025-01-15T14:30:00.000Z'],
  ['2025-01-15T09:30:00+01:00', '2025-01-15T08:30:00.000Z'],
  ['2025-01-15T09:30Z', '2025-01-15T09:30:00.000Z'],
  ['2025-01-15', '2025-01-15T05:00:00.000Z'],
  [Date.UTC(2025, 0, 15), '2025-01-15T00:00:00.000Z'],
])('%j read in New York is %s', (value, iso) => {
  expect(new Date(readZonedInstant(value, NEW_YORK)).toISOString()).toBe(iso)
})

// A label in brackets after the name is dropped; a name with other words behind it gives UTC, as
// does no name.
it.each([
  ['America/New_York (EST)', NEW_YORK],
  ['UTC', 'UTC'],
  ['EST5EDT or so', 'UTC'],
  [null, 'UTC'],
])('the zone of a record %j is %s', (name, zone) => {
  expect(normalizeZoneName(name)).toBe(zone)
})

it('reads a text of any length in no time', () => {
  const startedAt = performance.now()
  // T divides day and time, so a pattern that starts over at each T would take time that grows
  // with the square of the length.
  expect(readZonedInstant('T'.repeat(200_000), NEW_YORK)).toBeNaN()
  expect(performance.now() - startedAt).toBeLessThan(2_000)
})
