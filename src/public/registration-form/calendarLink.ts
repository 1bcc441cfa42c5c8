import { firstText, numberOf } from '@protocol/fields'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { toInstant } from '../model/eventFields'
import type { LandingEvent } from '../model/landing/landingEvent'

const basicTime = (instant: number) => `${new Date(instant).toISOString().replace(/[-:]/g, '').slice(0, 15)}Z`

/**
 * The address in the calendar entry. An open event can be joined by its own link. For others,
 * everybody needs a personal link. This page knows who has registered here, and can mail it.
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
    // Fails for a title cut in the middle of an emoji, or for an end too far in the future.
    return ''
  }
}
