import { firstText, numberOf } from '@protocol/fields'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { toInstant } from '../model/eventFields'
import type { LandingEvent } from '../model/landing/landingEvent'

const basicTime = (instant: number) => `${new Date(instant).toISOString().replace(/[-:]/g, '').slice(0, 15)}Z`

/**
 * Where the entry leads. An open event lets in whoever has its address. At others each person needs a link of their own,
 * and this page, which knows who has registered here, mails it.
 */
function placeOf(event: LandingEvent): string {
  const { pathname, search, hash } = window.location
  const place =
    (event.open_access && firstText(event, 'live_join_url', 'meeting_link')) || pathname + search + hash
  return place.startsWith('/') ? toPublicAppUrl(place) : place
}

/** Opens the web calendar with the event filled in; empty for an event without a time. */
export function buildCalendarTemplateLink(event: LandingEvent): string {
  const start = toInstant(event.date_time_start)
  if (start === null || !BUILD_ENV.CALENDAR_SERVICE_URL) return ''
  const end = toInstant(event.date_time_end) ?? start + (numberOf(event.duration_minutes) || 60) * 60_000
  try {
    const query = [
      'action=TEMPLATE',
      `text=${encodeURIComponent(firstText(event, 'title', 'name') || 'Webinar')}`,
      `dates=${basicTime(start)}/${basicTime(end)}`,
      `details=${encodeURIComponent(firstText(event, 'description'))}`,
      `location=${encodeURIComponent(placeOf(event))}`,
    ]
    return `${BUILD_ENV.CALENDAR_SERVICE_URL}/calendar/render?${query.join('&')}`
  } catch {
    // Half an emoji cannot be encoded, and a length of millions of years has no date.
    return ''
  }
}
