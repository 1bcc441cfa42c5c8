/*
 * Follows an event from its record to the link's query, to check which address the calendar entry
 * leads to.
 */
import { expect, it, vi } from 'vitest'
import { webinarToLandingEvent } from '../model/landing/landingEvent'
import { buildCalendarTemplateLink } from './calendarLink'

// The builder returns an empty string without a service address, which new URL would reject. All
// other settings stay real.
vi.mock('@/lib/settings/buildEnv', async (importOriginal) => ({
  BUILD_ENV: {
    ...(await importOriginal<{ BUILD_ENV: object }>()).BUILD_ENV,
    CALENDAR_SERVICE_URL: 'https://calendar.example',
  },
}))

it.each([
  ['back to the page that mails the personal link', true, '/Register?webinar_id=w1'],
  ['into an event that is open to everybody', false, '/Viewer?room=lab&type=webinar&webinarId=w1'],
])('leads %s', (_, require_registration, place) => {
  // For events that are not open, the current page's address becomes the location.
  history.replaceState(null, '', '/Register?webinar_id=w1')
  const webinar = {
    id: 'w1',
    title: 'Q&A',
    session_type: 'webinar',
    status: 'published',
    room_id: 'lab',
    scheduled_start: '2099-01-01T10:00:00Z',
    require_registration,
    registration_not_required: !require_registration,
  }
  // An unencoded ampersand would cut the title to "Q".
  const query = new URL(buildCalendarTemplateLink(webinarToLandingEvent(webinar))).searchParams
  expect([query.get('text'), query.get('location')]).toEqual(['Q&A', location.origin + place])
})
