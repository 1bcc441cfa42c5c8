import { eachDayOfInterval } from 'date-fns/eachDayOfInterval'
import { endOfMonth } from 'date-fns/endOfMonth'
import { endOfWeek } from 'date-fns/endOfWeek'
import { lightFormat } from 'date-fns/lightFormat'
import { startOfMonth } from 'date-fns/startOfMonth'
import { startOfWeek } from 'date-fns/startOfWeek'
import { seriesOccurrencesBetween } from '@/dashboard/sessions/series/seriesRule'
import { scheduledSessionStart, type SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { text } from '@/lib/language/translate'

export const WEEKDAY_LABELS = [
  text('Sun'),
  text('Mon'),
  text('Tue'),
  text('Wed'),
  text('Thu'),
  text('Fri'),
  text('Sat'),
]

/** A session on one day; a series has one for each of its meetings. */
export interface CalendarEntry {
  session: SessionRecord
  start: Date
}

export interface CalendarDay {
  /** "yyyy-MM-dd" in the viewer's calendar. */
  key: string
  date: Date
  isInMonth: boolean
  entries: CalendarEntry[]
}

export const dayKeyOf = (date: Date): string => lightFormat(date, 'yyyy-MM-dd')

/** The whole weeks around a month, from Sunday, each day with its entries in order of start. */
export function buildMonthGrid(month: Date, sessions: readonly SessionRecord[]): CalendarDay[] {
  const [first, last] = [startOfWeek(startOfMonth(month)), endOfWeek(endOfMonth(month))]
  const days = eachDayOfInterval({ start: first, end: last }).map((date): CalendarDay => ({
    key: dayKeyOf(date),
    date,
    isInMonth: date.getMonth() === month.getMonth(),
    entries: [],
  }))
  const byKey = new Map(days.map((day) => [day.key, day]))
  for (const session of sessions) {
    for (const start of seriesOccurrencesBetween(session, first, last) ?? [scheduledSessionStart(session)]) {
      if (start) byKey.get(dayKeyOf(start))?.entries.push({ session, start })
    }
  }
  for (const { entries } of days) entries.sort((one, other) => +one.start - +other.start)
  return days
}
