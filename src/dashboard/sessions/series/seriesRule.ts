import { MINUTE_MS } from '@protocol/durations'
import { firstText, listOf, numberOf, textOf } from '@protocol/fields'
import { createRecurrence, isRecurrenceFrequency, type Recurrence } from '@/lib/time/recurrence'
import { serverNow } from '@/lib/time/serverNow'
import { isoToZonedLocal, normalizeZoneName, readZonedInstant, zonedDayOf } from '@/lib/time/wallClock'
import type { SessionRecord } from '../sessionRecord'

const MAX_RULES = 500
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
  return DAY_TEXT.test(day) ? day : zonedDayOf(firstText(session, 'endDate'), zone)
}

/** How long a session, or one meeting of a series, lasts. */
export const sessionDurationMs = (session: SessionRecord): number =>
  (numberOf(session.duration_minutes ?? session.WebinarDuration) || 60) * MINUTE_MS

interface SeriesRule extends Recurrence {
  /** The last result: lists ask for it at every render, mostly within the same minute. */
  lastSearch?: { minute: number; found: number | null }
}

const rules = new Map<string, SeriesRule>()

/** The occurrences of a repeating meeting; null for every other session. */
function seriesRule(session: SessionRecord): SeriesRule | null {
  const { recurringEvent, session_type, recurrenceEndDate, endDate, frequency, excludedDates } = session
  if (!recurringEvent || (session_type ?? 'meeting') !== 'meeting') return null
  const timeZone = normalizeZoneName(textOf(session.timezone))
  const key = JSON.stringify([
    firstStartOf(session),
    recurrenceEndDate,
    endDate,
    timeZone,
    frequency,
    excludedDates,
  ])
  const known = rules.get(key)
  if (known) return known

  const start = readZonedInstant(firstStartOf(session), timeZone)
  if (Number.isNaN(start)) return null
  const rule = createRecurrence({
    start,
    timeZone,
    frequency: isRecurrenceFrequency(frequency) ? frequency : 'weekly',
    lastDay: seriesLastDay(session, timeZone),
    excludedDays: listOf(excludedDates).map(textOf),
  })
  if (rules.size >= MAX_RULES) rules.delete(rules.keys().next().value ?? '')
  rules.set(key, rule)
  return rule
}

/** The start of the occurrence that runs now or comes next; null when there is none. */
export function nextSeriesStart(session: SessionRecord, now = new Date(serverNow())): Date | null {
  const rule = seriesRule(session)
  if (!rule) return null
  const liveStart = Date.parse(textOf(session.series_live_start))
  if (liveStart) return new Date(liveStart)
  const from = Math.max(
    now.getTime() - sessionDurationMs(session),
    Date.parse(textOf(session.series_held_until)) || 0,
  )
  const minute = Math.floor(from / MINUTE_MS)
  if (rule.lastSearch?.minute !== minute) rule.lastSearch = { minute, found: rule.atOrAfter(from) }
  return rule.lastSearch.found === null ? null : new Date(rule.lastSearch.found)
}

/** The start of the occurrence that is under way at an instant, or begins within the look-ahead. */
export function seriesOccurrenceAt(
  session: SessionRecord,
  instantMs: number,
  lookAheadMs = 0,
): number | null {
  const start = seriesRule(session)?.atOrBefore(instantMs + lookAheadMs) ?? null
  return start !== null && instantMs < start + sessionDurationMs(session) ? start : null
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
export function isFutureSeriesDate(form: SeriesForm, day: string, now = serverNow()): boolean {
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
