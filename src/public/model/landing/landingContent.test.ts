import { expect, it } from 'vitest'
import { readLandingContent } from './landingContent'
import { webinarToLandingEvent } from './landingEvent'

it.each([
  ['a series', { recurringEvent: true, frequency: 'biweekly' }, true],
  ['the last date of a series', { recurringEvent: true, recurrenceEndDate: '2099-01-10' }, false],
  ['a single event', {}, false],
])('names the next date of %s, and whether it repeats', (_, series, repeats) => {
  const webinar = { status: 'published', scheduled_start: '2099-01-05T10:00:00Z', timezone: 'UTC', ...series }
  const { startText } = readLandingContent(webinarToLandingEvent(webinar))
  expect([startText.includes('January 5'), startText.endsWith(' · Every two weeks')]).toEqual([true, repeats])
})

it('has a text for templates that show no description', () => {
  const event = webinarToLandingEvent({ title: 'Yearly meeting', description: 'Accounts and elections' })
  expect(readLandingContent(event)).toMatchObject({ tagline: 'Accounts and elections', extraDescription: '' })
})
