/*
 * Checks the date line and the texts of a landing page by running a webinar through
 * `webinarToLandingEvent` and then `readLandingContent`.
 */
import { expect, it } from 'vitest'
import { readLandingContent } from './landingContent'
import { webinarToLandingEvent } from './landingEvent'

// The series on its last date names no frequency, so it counts as weekly. It ends on January 10,
// before a second date on January 12 could follow, which leaves no rhythm after the time zone.
it.each([
  ['a series', { recurringEvent: true, frequency: 'biweekly' }, / · Every two weeks$/],
  [
    'a series with an end',
    { recurringEvent: true, frequency: 'daily', recurrenceEndDate: '2099-01-08' },
    / · Daily until January 8, 2099$/,
  ],
  ['the last date of a series', { recurringEvent: true, recurrenceEndDate: '2099-01-10' }, /UTC$/],
  ['a single event', {}, /UTC$/],
])('names the next date of %s, and whether it repeats', (_, series, ending) => {
  const webinar = { status: 'published', scheduled_start: '2099-01-05T10:00:00Z', timezone: 'UTC', ...series }
  const { startText } = readLandingContent(webinarToLandingEvent(webinar))
  expect(startText).toContain('January 5')
  expect(startText).toMatch(ending)
})

it('has a text for templates that show no description', () => {
  const event = webinarToLandingEvent({ title: 'Yearly meeting', description: 'Accounts and elections' })
  expect(readLandingContent(event)).toMatchObject({ tagline: 'Accounts and elections', extraDescription: '' })
})
