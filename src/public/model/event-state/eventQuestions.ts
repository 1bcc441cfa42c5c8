import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'
import { fieldsOf, firstFilledField, firstInstant, type EventLike } from '../eventFields'
import { computeEventPageState } from './computeEventPageState'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'
import { normalizeEventStatus } from './normalizeEventStatus'

/** Whether an event was never published. A stored record without a status is a draft, too. */
export const isDraftEvent = (event: EventLike = {}): boolean =>
  ['draft', '', undefined, null].includes(fieldsOf(event).status as string)

export const isEventLive = (event: EventLike): boolean => !!event && normalizeEventStatus(event) === 'live'

export const isEventEnded = (event: EventLike): boolean => !!event && computeEventPageState(event).is_ended

/** Whether the planned end has passed; always false for drafts and while the event runs. */
export function isPastScheduledEnd(event: EventLike, now = serverNow()): boolean {
  const { is_live, is_draft } = computeEventPageState(event)
  if (is_live || is_draft) return false
  const fields = fieldsOf(event)
  const end = firstInstant(fields, 'scheduled_end', 'scheduledEndTime')
  if (end !== null) return end < now
  const start = firstInstant(fields, 'scheduled_start', 'scheduledStartTime', 'date_time_start')
  const minutes = Number(firstFilledField(fields, 'duration_minutes', 'duration') ?? 60)
  return start !== null && start + minutes * 60_000 < now
}

export const NEVER_STARTED = text(
  "The planned time is over, and the host hasn't started. Ask them whether there is a new date.",
)

/** Whether nobody has started an event although its time has passed, and no other date follows. */
export function wasNeverStarted(event: EventLike, now = serverNow()): boolean {
  const isOpen = computeEventPageState(event, now).lifecycle === 'published'
  const next = nextRecurringOccurrence(event, now)
  return isOpen && isPastScheduledEnd(event, now) && (!next || next.exhausted)
}
