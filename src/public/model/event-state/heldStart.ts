import { serverNow } from '@/lib/time/serverNow'
import { type EventLike, fieldsOf, firstInstant } from '../eventFields'
import { normalizeEventStatus } from './normalizeEventStatus'

/** A host who starts a little early or late has held the event at its time. */
const AT_ITS_TIME_MS = 60 * 60_000

/**
 * When an event had begun that is over, and was not held at its planned time; null for every other. Whoever shows the day
 * of something that may be over asks here first. While it runs, people still come for the planned time.
 */
export function heldStartOf(event: EventLike, now = serverNow()): number | null {
  const fields = fieldsOf(event)
  const startedAt = firstInstant(fields, 'started_at', 'startedAt')
  if (startedAt === null || normalizeEventStatus(event, now) !== 'ended') return null
  const planned = firstInstant(fields, 'scheduled_start', 'scheduledStartTime', 'scheduledStart')
  return planned !== null && Math.abs(startedAt - planned) <= AT_ITS_TIME_MS ? null : startedAt
}
