import { zonedDayOf } from '@/lib/time/wallClock'
import { toInstant } from '@/public/model/eventFields'
import { type EventRecord, readFirst } from '../eventRecords'
import { readSchedule, sessionWordOf } from '../eventSettings'

/** "Saturday, January 16, 2027". */
export const describeDay = (day: string) =>
  new Date(`${day}T12:00:00Z`).toLocaleDateString('en-US', { dateStyle: 'full', timeZone: 'UTC' })

/** "GMT+13": by whose clocks a day ends, for those who read of it elsewhere. */
export const zoneNameOn = (day: string, timeZone: string) =>
  new Date(`${day}T12:00:00Z`)
    .toLocaleDateString('en-US', { timeZone, timeZoneName: 'short' })
    .split(', ')
    .at(-1)

/**
 * Which dates of a series do not take place, and when it ends. People who were told of a cancelled date also have to
 * read that it takes place after all, so mails about changes speak of the others, too.
 */
export function describeDates(session: EventRecord, now: number, { isChange = false } = {}): string[] {
  const { startMs, zone, series } = readSchedule(session)
  if (!series.recurringEvent) return []
  const dayOf = (instant: number) => zonedDayOf(instant, zone)
  const heldOn = dayOf(toInstant(readFirst(session, 'started_at')) ?? 0)
  // Days that were cancelled before the series was moved to a later start mean nothing any more.
  const firstDay = dayOf(Math.max(now, startMs ?? 0))
  const cancelled = series.excludedDates.filter((day) => day >= firstDay && day !== heldOn).map(describeDay)
  return [
    ...(cancelled.length > 0 ? [`There is no ${sessionWordOf(session)} on:\n${cancelled.join('\n')}`] : []),
    ...(isChange ? [`All ${cancelled.length > 0 ? 'other' : 'coming'} dates take place.`] : []),
    ...(series.recurrenceEndDate ? [`The series ends on ${describeDay(series.recurrenceEndDate)}.`] : []),
  ]
}
