import { listOf, numberOf, textOf, type AnyRecord } from '@protocol/fields'
import { firstText } from '@/dashboard/rooms/room'
import { parseDateText } from '@/lib/time/clockTexts'
import { createRecurrence, isRecurrenceFrequency, type Recurrence } from '@/lib/time/recurrence'
import { DAY_MS, isoToZonedLocal, normalizeZoneName, readZonedInstant } from '@/lib/time/wallClock'

type Series = Readonly<AnyRecord>

interface SeriesRule {
  recurrence: Recurrence
  /** Lists ask again at every render, mostly within the same minute. */
  lastSearch?: { minute: number; found: number | null }
}

export const MINUTE_MS = 60_000
const MOST_RULES = 500

const rules = new Map<string, SeriesRule>()

const seriesStartOf = (session: Series) =>
  firstText(session, 'series_start', 'scheduled_start', 'scheduledStartTime')

const instantOf = (value: unknown): number => Date.parse(textOf(value))

/** How long one occurrence lasts. */
export const sessionDurationMs = (session: Series): number =>
  (numberOf(session.duration_minutes ?? session.WebinarDuration) || 60) * MINUTE_MS

function lastDayOf({ recurrenceEndDate, endDate }: Series, zone: string): string {
  const day = textOf(recurrenceEndDate)
  return parseDateText(day) ? day : isoToZonedLocal(readZonedInstant(endDate, zone), zone).slice(0, 10)
}

/** Null for what is no readable series of meetings; webinars and live streams are never expanded. */
function seriesRule(session: Series): SeriesRule | null {
  const { recurringEvent, session_type, recurrenceEndDate, endDate, frequency, excludedDates } = session
  if (!recurringEvent || (session_type && session_type !== 'meeting')) return null
  const timeZone = normalizeZoneName(textOf(session.timezone))
  const firstStart = seriesStartOf(session)
  const key = JSON.stringify([firstStart, recurrenceEndDate || endDate, timeZone, frequency, excludedDates])
  const known = rules.get(key)
  if (known) return known

  const start = readZonedInstant(firstStart, timeZone)
  if (Number.isNaN(start)) return null
  const recurrence = createRecurrence({
    start,
    timeZone,
    frequency: isRecurrenceFrequency(frequency) ? frequency : 'weekly',
    lastDay: lastDayOf(session, timeZone),
    excludedDays: listOf(excludedDates).map(textOf),
  })
  if (rules.size >= MOST_RULES) rules.delete(rules.keys().next().value ?? '')
  const rule = { recurrence }
  rules.set(key, rule)
  return rule
}

/** The start of the occurrence that runs now or comes next; null when there is none. */
export function nextSeriesStart(session: Series, now = new Date()): Date | null {
  const rule = seriesRule(session)
  if (!rule) return null
  const liveStart = instantOf(session.series_live_start)
  if (liveStart) return new Date(liveStart)
  const from = Math.max(now.getTime() - sessionDurationMs(session), instantOf(session.series_held_until) || 0)
  const minute = Math.floor(from / MINUTE_MS)
  if (rule.lastSearch?.minute !== minute) rule.lastSearch = { minute, found: rule.recurrence.atOrAfter(from) }
  return rule.lastSearch.found === null ? null : new Date(rule.lastSearch.found)
}

/** The start of the occurrence that is under way at an instant, or begins within the look-ahead. */
export function seriesOccurrenceAt(session: Series, instantMs: number, lookAheadMs = 0): number | null {
  const start = seriesRule(session)?.recurrence.atOrBefore(instantMs + lookAheadMs) ?? null
  return start !== null && instantMs < start + sessionDurationMs(session) ? start : null
}

/** The starts from one instant to another, both included; null for a session that is no series. */
export function seriesOccurrencesBetween(session: Series, from: Date | number, to: Date | number) {
  const recurrence = seriesRule(session)?.recurrence
  if (!recurrence) return null
  const starts: Date[] = []
  let start = recurrence.atOrAfter(Number(from))
  while (start !== null && start <= Number(to)) {
    starts.push(new Date(start))
    start = recurrence.atOrAfter(start + 1)
  }
  return starts
}

/** Whether the series that a form describes has a later occurrence on that day ("2025-03-04"), still to come. */
export function isFutureSeriesDate(form: Series, day: string, now = new Date()): boolean {
  if (!parseDateText(day) || day <= textOf(form.scheduled_start).slice(0, 10)) return false
  const zone = normalizeZoneName(textOf(form.timezone))
  const series = { ...form, recurringEvent: true, series_start: '', recurrenceEndDate: form.endDate }
  const nextDay = new Date(Date.parse(day) + DAY_MS).toISOString().slice(0, 10)
  const starts = seriesOccurrencesBetween(
    series,
    readZonedInstant(day, zone),
    readZonedInstant(nextDay, zone) - 1,
  )
  return starts?.some((start) => start > now) ?? false
}

/** Whether a form leaves a stored series without a last day as it is in zone, frequency and first start. */
export function isSameOpenSeries(stored: Series, form: Series): boolean {
  if (!stored.recurringEvent || stored.endDate || stored.recurrenceEndDate || form.endDate) return false
  const zone = textOf(stored.timezone) || textOf(form.timezone) || 'UTC'
  return (
    zone === form.timezone &&
    (stored.frequency || 'weekly') === form.frequency &&
    isoToZonedLocal(readZonedInstant(seriesStartOf(stored), zone), zone) === form.scheduled_start
  )
}
