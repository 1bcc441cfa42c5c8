/*
 * Reduces the many status spellings of a record to one of five stages. The first check that
 * matches wins: draft, cancelled, the dates of a series, ended, live. Whatever is left, such as
 * 'scheduled', counts as published.
 */
import { serverNow } from '@/lib/time/serverNow'
import {
  fieldsOf,
  firstInstant,
  STATUS_FIELDS,
  toKey,
  type EventFields,
  type EventLike,
} from '../eventFields'
import { nextRecurringOccurrence } from './nextRecurringOccurrence'

export type EventLifecycle = 'draft' | 'cancelled' | 'ended' | 'live' | 'published'

function readBroadcastStatus(fields: EventFields): string {
  const states = [fields.broadcast_state, fields.broadcastState].map((state) => fieldsOf(state as EventLike))
  return toKey([fields.broadcastStatus, ...states.map(({ status }) => status)].find(Boolean))
}

/** The stage of an event's life. A cancelled event stays cancelled, and a room never ends. */
export function normalizeEventStatus(event: EventLike = {}, now = serverNow()): EventLifecycle {
  const fields = fieldsOf(event)
  const statuses = STATUS_FIELDS.map((name) => toKey(fields[name]))
  const isAny = (...wanted: string[]) => statuses.some((status) => wanted.includes(status))

  // Only `status` can make a draft, whereas a cancellation counts in any of the three status
  // fields.
  if (statuses[0] === 'draft') return 'draft'
  if (isAny('cancelled', 'canceled')) return 'cancelled'

  // A series is judged by its dates before the checks below, because a stored `ended_at` may
  // belong to its last meeting and would otherwise end the whole series.
  const series = nextRecurringOccurrence(event, now)
  if (series?.exhausted) return 'ended'
  if (series) return series.live ? 'live' : 'published'

  const isOver =
    isAny('completed', 'ended', 'replay') ||
    fields.is_ended === true ||
    firstInstant(fields, 'ended_at', 'endedAt') !== null
  if (isOver && fields.isRoom !== true) return 'ended'

  const isLive = isAny('live', 'in_progress') || fields.is_live === true || fields.isLive === true
  return isLive || readBroadcastStatus(fields) === 'live' ? 'live' : 'published'
}
