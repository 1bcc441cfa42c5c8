import { serverNow } from '@/lib/time/serverNow'
import { type EventLike, fieldsOf, firstInstant } from '../eventFields'
import { normalizeEventStatus } from './normalizeEventStatus'

/** An event that began at most this much earlier or later was held at its planned time. */
const AT_ITS_TIME_MS = 60 * 60_000

/**
 * When an event really began, if it is over and was not held at its planned time; else null. Ask
 * this before showing the day of an event that may be over. While an event runs, its planned time
 * counts, because people come for that.
 */
export function heldStartOf(event: EventLike, now = serverNow()): number | null {
  const fields = fieldsOf(event)
  const startedAt = firstInstant(fields, 'started_at', 'startedAt')
  if (startedAt === null || normalizeEventStatus(event, now) !== 'ended') return null
  const planned = firstInstant(fields, 'scheduled_start', 'scheduledStartTime', 'scheduledStart')
  if (planned === null) return startedAt
  const endedAt = firstInstant(fields, 'ended_at', 'endedAt')
  const wasOverBefore = endedAt !== null && endedAt < planned
  const wasAtItsTime = !wasOverBefore && Math.abs(startedAt - planned) <= AT_ITS_TIME_MS
  return wasAtItsTime ? null : startedAt
}
