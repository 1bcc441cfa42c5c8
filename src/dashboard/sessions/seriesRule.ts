import { listOf, textOf } from '@protocol/fields'
import { firstText } from '@/dashboard/rooms/room'
import { createRecurrence, isRecurrenceFrequency, type Recurrence } from '@/lib/time/recurrence'
import { isoToZonedLocal, normalizeZoneName, readZonedInstant } from '@/lib/time/wallClock'
import type { SessionRecord } from './sessionRecord'

const DAY_TEXT = /^\d{4}-\d{2}-\d{2}$/

/** What a form says about a series; its times are on the clocks of its zone. */
export interface SeriesForm {
  scheduled_start: string
  timezone: string
  recurringEvent: boolean
  frequency: string
  /** The last day; empty for none. */
  endDate: string
  excludedDates: readonly string[]
}

const firstStartOf = (session: SessionRecord) =>
  firstText(session, 'series_start', 'scheduled_start', 'scheduledStartTime')

/** The last day of a series in its zone; empty for one without an end. */
export function seriesLastDay(session: SessionRecord, zone: string): string {
  const day = firstText(session, 'recurrenceEndDate')
  return DAY_TEXT.test(day) ? day : isoToZonedLocal(firstText(session, 'endDate'), zone).slice(0, 10)
}

/** The occurrences of a repeating meeting; null for every other session. */
export function seriesRule(session: SessionRecord): Recurrence | null {
  if (!session.recurringEvent || (session.session_type ?? 'meeting') !== 'meeting') return null
  const timeZone = normalizeZoneName(textOf(session.timezone))
  const start = readZonedInstant(firstStartOf(session), timeZone)
  if (Number.isNaN(start)) return null
  return createRecurrence({
    start,
    timeZone,
    frequency: isRecurrenceFrequency(session.frequency) ? session.frequency : 'weekly',
    lastDay: seriesLastDay(session, timeZone),
    excludedDays: listOf(session.excludedDates).map(textOf),
  })
}

/** The starts of a series between two instants, both included; null for a session that is no series. */
export function seriesOccurrencesBetween(
  session: SessionRecord,
  from: Date | number,
  to: Date | number,
): Date[] | null {
  const rule = seriesRule(session)
  if (!rule) return null
  const starts: Date[] = []
  for (let next = rule.atOrAfter(+from); next !== null && next <= +to; next = rule.atOrAfter(next + 1)) {
    starts.push(new Date(next))
  }
  return starts
}

/** Whether a later meeting of the series falls on this day and is still to come. */
export function isFutureSeriesDate(form: SeriesForm, day: string, now = Date.now()): boolean {
  if (!DAY_TEXT.test(day) || day <= form.scheduled_start.slice(0, 10)) return false
  const { scheduled_start, timezone, frequency, excludedDates, endDate: recurrenceEndDate } = form
  const series = {
    recurringEvent: true,
    scheduled_start,
    timezone,
    frequency,
    excludedDates,
    recurrenceEndDate,
  }
  const at = (time: string) => readZonedInstant(`${day}T${time}`, normalizeZoneName(timezone))
  return seriesOccurrencesBetween(series, at('00:00'), at('23:59:59'))?.some((start) => +start > now) ?? false
}

/** Whether a form leaves a series without an end as it is, so that it needs no last day. */
export function isSameOpenSeries(stored: SessionRecord | null | undefined, form: SeriesForm): boolean {
  if (!stored?.recurringEvent || stored.endDate || stored.recurrenceEndDate || form.endDate) return false
  const zone = normalizeZoneName(firstText(stored, 'timezone') || form.timezone)
  return (
    zone === normalizeZoneName(form.timezone) &&
    (firstText(stored, 'frequency') || 'weekly') === form.frequency &&
    isoToZonedLocal(firstStartOf(stored), zone) === form.scheduled_start
  )
}
