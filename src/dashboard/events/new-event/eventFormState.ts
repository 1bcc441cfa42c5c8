import { type AnyRecord, firstText, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { utcDayOf } from '@protocol/utcDays'
import { kindOfType, type SessionKind } from '@/dashboard/schedule/sessionKinds'
import {
  readStreamDestination,
  type StreamDestination,
} from '@/dashboard/schedule/streaming/streamDestinations'
import { layoutChoiceOf } from '@/dashboard/webinars/fields/LandingLayoutChooser'
import { serverNow } from '@/lib/time/serverNow'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { isoToZonedLocal, normalizeZoneName, toWallTime, wallTimeToInstant } from '@/lib/time/wallClock'

export const DURATION_OPTIONS = [30, 60, 90, 120, 180]

/** An event while it is edited. Date and time are those of the clocks in its zone. */
export interface NewEventFormState {
  name: string
  description: string
  event_type: SessionKind
  cover_image_url: string
  date: string
  start_time: string
  /** Minutes; a text while a custom length is typed. */
  duration: number | string
  timezone: string
  capacity_total: string
  require_registration: boolean
  visibility: string
  layout_type: string
  stream_destinations: readonly StreamDestination[]
  is_recurring: boolean
  frequency: string
  /** 0 is Sunday. */
  days_of_week: readonly number[]
  ends_on: string
  max_occurrences: string
}

/** The instant of a day and a time in a zone. */
export const zonedTimeToInstant = (date: string, time: string, zone: string): Date =>
  new Date(wallTimeToInstant(Date.parse(`${date}T${time}:00Z`), zone, 3))

/** An instant as day and time in a zone; both are empty when it is invalid. */
function instantToZonedParts(instant: string | number, zone: string) {
  const local = isoToZonedLocal(instant, zone)
  return { date: local.slice(0, 10), time: local.slice(11) }
}

/** The template of an event's page; the standard one if the stored template no longer exists. */
const resolveFormLayout = (event: AnyRecord): string =>
  layoutChoiceOf(
    firstText(event.settings, 'preferred_layout_type', 'preferredLayoutType') || event.layout_type,
  ).id

/** The form's values for a stored event. */
export function eventToForm(event: AnyRecord): NewEventFormState {
  const timezone = normalizeZoneName(textOf(event.timezone) || getBrowserTimeZone())
  const { date, time } = instantToZonedParts(textOf(event.date_time_start), timezone)
  const destinations = recordOf(event.settings).stream_destinations ?? event.stream_destinations
  return {
    name: firstText(event, 'name', 'title'),
    description: textOf(event.description),
    event_type: kindOfType(firstText(event, 'event_type', 'type')),
    cover_image_url: textOf(event.cover_image_url),
    date,
    start_time: time,
    duration: numberOf(event.duration_minutes) || 60,
    timezone,
    capacity_total: String(numberOf(event.capacity_total) || ''),
    require_registration: event.require_registration === true,
    visibility: textOf(event.visibility) || 'public',
    layout_type: resolveFormLayout(event),
    stream_destinations: listOf(destinations).map(recordOf).map(readStreamDestination),
    is_recurring: false,
    frequency: 'weekly',
    days_of_week: [],
    ends_on: '',
    max_occurrences: '',
  }
}

/** A new event: the next nine o'clock in the zone in which its host plans. */
export function newEventDefaults(timezone: string, now = serverNow()): NewEventFormState {
  const untilMidnight = 15 * 3_600_000
  const date = utcDayOf(toWallTime(now, timezone) + untilMidnight)
  return { ...eventToForm({ timezone }), date, start_time: '09:00' }
}
