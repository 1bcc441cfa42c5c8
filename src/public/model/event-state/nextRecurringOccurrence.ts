import { HOUR_MS } from '@protocol/durations'
import { idText } from '@protocol/fields'
import { parseDateText } from '@/lib/time/clockTexts'
import { createRecurrence, isRecurrenceFrequency, type Recurrence } from '@/lib/time/recurrence'
import { serverNow } from '@/lib/time/serverNow'
import { normalizeZoneName, readZonedInstant, zonedDayOf } from '@/lib/time/wallClock'
import {
  fieldsOf,
  firstFilledField,
  firstInstant,
  STATUS_FIELDS,
  toKey,
  type EventFields,
  type EventLike,
} from '../eventFields'

interface RecurringOccurrence {
  exhausted: false
  start: number
  end: number
  /** The occurrence is running now. */
  live: boolean
}

/** The state of a series: the occurrence that runs or comes next, or that there is none left. */
export type SeriesState = RecurringOccurrence | { exhausted: true }

/** A room that opened at most this long before an occurrence is held for it. */
export const EARLY_START_MS = 6 * HOUR_MS

interface Series {
  recurrence: Recurrence
  start: number
  durationMs: number
}

/** The last day of a series; null if it has none, undefined if it can't be read. */
function readLastDay(fields: EventFields, timeZone: string): string | null | undefined {
  const day = idText(fields.recurrenceEndDate)
  if (day) return parseDateText(day) ? day : undefined
  const end = fields.endDate
  if (!end) return null
  return zonedDayOf(readZonedInstant(end, timeZone), timeZone) || undefined
}

function readDurationMs(fields: EventFields, start: number, timeZone: string): number {
  const end = firstFilledField(fields, 'scheduled_end', 'scheduledEndTime')
  const scheduledMs = end === undefined ? 0 : readZonedInstant(end, timeZone) - start
  if (scheduledMs) return scheduledMs
  return Number(firstFilledField(fields, 'duration_minutes', 'WebinarDuration', 'duration') ?? 60) * 60_000
}

function readSeries(fields: EventFields): Series | null {
  const frequency = toKey(fields.frequency) || 'weekly'
  if (!fields.recurringEvent || !isRecurrenceFrequency(frequency)) return null
  const timeZone = normalizeZoneName(idText(fields.timezone))
  const start = readZonedInstant(firstFilledField(fields, 'scheduled_start', 'scheduledStartTime'), timeZone)
  const durationMs = readDurationMs(fields, start, timeZone)
  const lastDay = readLastDay(fields, timeZone)
  const hasLength = durationMs > 0 && durationMs < Infinity
  if (Number.isNaN(start) || !hasLength || lastDay === undefined) return null
  const excludedDays = Array.isArray(fields.excludedDates) ? fields.excludedDates.map(idText) : []
  return {
    recurrence: createRecurrence({ start, timeZone, frequency, lastDay, excludedDays }),
    start,
    durationMs,
  }
}

/** The occurrence that a room's run was held for. */
function occurrenceOfRun(
  startedAt: number | null,
  now: number,
  durationMs: number,
  nearby: readonly (number | null)[],
): number | null {
  if (startedAt === null || startedAt > now) return null
  const isHeldIn = (start: number) => start - EARLY_START_MS <= startedAt && startedAt < start + durationMs
  return nearby.find((start) => start !== null && isHeldIn(start)) ?? null
}

/**
 * The occurrence of a series that matters now: the running one, else the one planned for now, else
 * the next. An occurrence that was held and has ended is over, even before its planned end. Null if
 * the record is not a series, or can't be read as one.
 */
export function nextRecurringOccurrence(event: EventLike = {}, now = serverNow()): SeriesState | null {
  const fields = fieldsOf(event)
  const series = readSeries(fields)
  if (!series || Number.isNaN(now)) return null
  const { recurrence, start, durationMs } = series
  const previous = recurrence.atOrBefore(now)
  const next = recurrence.atOrAfter(now)

  const hasStatus = (...wanted: string[]) =>
    STATUS_FIELDS.some((name) => wanted.includes(fields[name] as string))
  const endedAt = firstInstant(fields, 'ended_at', 'endedAt')
  const startedAt = firstInstant(fields, 'started_at', 'startedAt')
  const held = occurrenceOfRun(startedAt, now, durationMs, [previous, next])
  const running = hasStatus('live', 'in_progress') && endedAt === null ? held : null

  const isPreviousDue = previous !== null && previous + durationMs > now
  let current = running ?? (isPreviousDue ? previous : next)
  const isFinished = endedAt !== null || hasStatus('completed', 'ended', 'replay')
  if (current !== null && isFinished) {
    const isOver = current <= (endedAt ?? start + durationMs) || current === held
    if (isOver) current = recurrence.atOrAfter(current + 1)
  }
  if (current === null) return { exhausted: true }
  return { exhausted: false, start: current, end: current + durationMs, live: current === running }
}
