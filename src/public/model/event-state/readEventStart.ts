import { firstText } from '@protocol/fields'
import { serverNow } from '@/lib/time/serverNow'
import { type EventLike, fieldsOf, toInstant } from '../eventFields'
import { heldStartOf } from './heldStart'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'

/**
 * The planned start of an event, or the real one if it is over; empty without either. For a series,
 * it is the start of the occurrence that runs or comes next, so that no page shows a past day.
 */
export function readEventStart(event: EventLike, now = serverNow()): string {
  const next = nextRecurringOccurrence(event, now)
  if (next && !next.exhausted) return new Date(next.start).toISOString()
  const held = heldStartOf(event, now)
  if (held !== null) return new Date(held).toISOString()
  return firstText(fieldsOf(event), 'scheduled_start', 'scheduledStartTime')
}

/**
 * The start that an event page names. A series' page was made for one of its meetings, and announces
 * the next one after that.
 */
export function readPageStart(eventPage: EventLike, session: EventLike, now = serverNow()): string {
  const own = firstText(fieldsOf(eventPage), 'date_time_start')
  const isOfPast = fieldsOf(session).recurringEvent === true && (toInstant(own) ?? 0) < now
  return isOfPast || heldStartOf(session, now) !== null ? readEventStart(session, now) : own
}
