import { firstText } from '@protocol/fields'
import { type EventLike, fieldsOf } from '../eventFields'
import { heldStartOf } from './heldStart'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'

/**
 * The planned start of an event, or the real one if it is over; empty without either. For a series,
 * it is the start of the occurrence that runs or comes next, so that no page shows a past day.
 */
export function readEventStart(event: EventLike): string {
  const next = nextRecurringOccurrence(event)
  if (next && !next.exhausted) return new Date(next.start).toISOString()
  const held = heldStartOf(event)
  if (held !== null) return new Date(held).toISOString()
  return firstText(fieldsOf(event), 'scheduled_start', 'scheduledStartTime')
}
