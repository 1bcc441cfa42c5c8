import { isoToZonedLocal } from '@/lib/time/wallClock'
import type { EventRecord } from '../eventRecords'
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

/** Which dates of a series do not take place, and when it ends. */
export function describeDates(session: EventRecord, now: number): string[] {
  const { zone, series } = readSchedule(session)
  if (!series.recurringEvent) return []
  const today = isoToZonedLocal(now, zone).slice(0, 10)
  const cancelled = series.excludedDates.filter((day) => day >= today).map(describeDay)
  return [
    ...(cancelled.length > 0 ? [`There is no ${sessionWordOf(session)} on:\n${cancelled.join('\n')}`] : []),
    ...(series.recurrenceEndDate ? [`The series ends on ${describeDay(series.recurrenceEndDate)}.`] : []),
  ]
}
