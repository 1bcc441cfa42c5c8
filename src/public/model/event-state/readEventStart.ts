import { firstText } from '@protocol/fields'
import { type EventLike, fieldsOf } from '../eventFields'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'

/**
 * When an event is planned to begin, as its record says; empty without a plan. Of a series it is the occurrence that runs
 * or comes next, so that no page names a day that has passed.
 */
export function readEventStart(event: EventLike): string {
  const next = nextRecurringOccurrence(event)
  if (next && !next.exhausted) return new Date(next.start).toISOString()
  return firstText(fieldsOf(event), 'scheduled_start', 'scheduledStartTime')
}
