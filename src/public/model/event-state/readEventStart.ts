import { firstText } from '@protocol/fields'
import { type EventLike, fieldsOf } from '../eventFields'
import { heldStartOf } from './heldStart'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'

/**
 * When an event is planned to begin, or when it was held, if that is over; empty without a plan. Of a series it is
 * the occurrence that runs or comes next, so that no page names a day that has passed.
 */
export function readEventStart(event: EventLike): string {
  const next = nextRecurringOccurrence(event)
  if (next && !next.exhausted) return new Date(next.start).toISOString()
  const held = heldStartOf(event)
  if (held !== null) return new Date(held).toISOString()
  return firstText(fieldsOf(event), 'scheduled_start', 'scheduledStartTime')
}
