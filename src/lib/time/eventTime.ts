import { translate } from '@/lib/language/translate'
import { formatDateInTimeZone, formatTimeInZone, formatTimeZoneAbbreviation, type Instant } from './formats'
import { getViewerTimeZone, normalizeTimeZone } from './timeZones'

export interface EventTimeOptions {
  /** The zone to show it in first (default: the viewer's own). */
  visitorTimeZone?: string
  weekday?: 'long' | 'short' | 'narrow'
}

/**
 * When an event starts, in the visitor's own time; where the event's clocks show another time, that one too:
 * "Tuesday, March 4 · 9:30 AM EST — event time · 3:30 PM GMT+1".
 */
export function formatEventTimeForVisitor(
  instant: Instant,
  eventTimeZone?: string | null,
  { visitorTimeZone, weekday = 'long' }: EventTimeOptions = {},
): string {
  const date = new Date(instant)
  if (Number.isNaN(date.getTime())) return ''
  const isThisYear = date.getFullYear() === new Date().getFullYear()
  const describe = (timeZone: string) => ({
    day: formatDateInTimeZone(date, timeZone, {
      weekday,
      month: 'long',
      day: 'numeric',
      year: isThisYear ? undefined : 'numeric',
    }),
    clock: formatTimeInZone(date, timeZone),
    time: `${formatTimeInZone(date, timeZone)} ${formatTimeZoneAbbreviation(date, timeZone)}`,
  })
  const visitorZone = normalizeTimeZone(visitorTimeZone, getViewerTimeZone())
  const own = describe(visitorZone)
  const event = describe(normalizeTimeZone(eventTimeZone, visitorZone))
  const ownText = `${own.day} · ${own.time}`
  // GMT and UTC are two names for one time.
  if (own.day === event.day && own.clock === event.clock) return ownText
  const eventText = own.day === event.day ? event.time : `${event.day} · ${event.time}`
  return `${ownText} — ${translate('event time')} · ${eventText}`
}
