/*
 * These tests pin down the links and calendar files behind a webinar's landing page. They call the
 * path builder and the two calendar functions directly, without rendering anything. A record goes
 * through `readCalendarEntry` first, and `buildWebinarIcs` turns the resulting entry into text.
 */
import { expect, it } from 'vitest'
import { buildWebinarIcs, readCalendarEntry } from './webinarCalendar'
import { buildEventRedirectViewerPath } from './WebinarEventRedirect'

// The found webinar is added only where the query names no event, and a `type` already in the link
// is kept.
it.each([
  ['?webinarId=w1', '', '/Viewer?webinarId=w1&room=show&type=webinar'],
  ['?meeting=m1&type=meeting', '', '/Viewer?meeting=m1&type=meeting'],
  ['', 'w2', '/Viewer?room=show&type=webinar&webinarId=w2'],
])('an older link with "%s" and the found webinar "%s" leads to %s', (search, webinarId, path) => {
  expect(buildEventRedirectViewerPath('show', search, webinarId)).toBe(path)
})

it('writes a calendar file that no title can break out of', () => {
  const description = 'Grüße 🎉 '.repeat(30).trim()
  const webinar = {
    id: 'w1',
    title: 'A, b; c\\\nEND:VEVENT',
    description,
    scheduled_start: '2030-01-05T15:05:00Z',
  }
  const entry = readCalendarEntry(webinar, 'https://events.example/WebinarLanding')
  const file = entry ? buildWebinarIcs(entry) : ''

  expect(file).toContain('\r\nSUMMARY:A\\, b\\; c\\\\\\nEND:VEVENT\r\n')
  // The record has neither an end nor a duration, so 60 minutes are assumed: 15:05 becomes 16:05.
  expect(file).toContain('\r\nDTSTART:20300105T150500Z\r\nDTEND:20300105T160500Z\r\n')
  // Lengths are counted in UTF-8 octets, where "ü" takes two and the emoji four.
  expect(
    Math.max(...file.split('\r\n').map((line) => new TextEncoder().encode(line).length)),
  ).toBeLessThanOrEqual(75)
  expect(file.replaceAll('\r\n ', '')).toContain(`DESCRIPTION:${description}\r\n`)
})

it('puts the next meeting of a series into the calendar, not its first', () => {
  const [start, end] = ['2020-01-06T15:00:00Z', '2020-01-06T15:45:00Z']
  const series = { recurringEvent: true, frequency: 'daily', scheduled_start: start, scheduled_end: end }
  const entry = readCalendarEntry({ ...series, id: 'w1', duration_minutes: 45 }, '')
  expect(entry?.id, 'the mail’s entry of all meetings stays').not.toBe('w1')
  expect(entry?.end).toBeGreaterThan(Date.now())
  expect((entry?.end ?? 0) - (entry?.start ?? 0)).toBe(45 * 60_000)
})
