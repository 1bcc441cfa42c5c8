import { DAY_MS } from '@protocol/durations'
import { toWallTime, wallTimeToInstant, type WallTime } from './wallClock'

/** How a series repeats. Months without the day of the first occurrence are left out. */
const RECURRENCE_FREQUENCIES = {
  daily: { days: 1 },
  weekly: { days: 7 },
  biweekly: { days: 14 },
  monthly: { monthDay: 'same' },
  monthly_last_day: { monthDay: 'last' },
} as const satisfies Record<string, { days: number } | { monthDay: 'same' | 'last' }>

export type RecurrenceFrequency = keyof typeof RECURRENCE_FREQUENCIES

export const isRecurrenceFrequency = (value: unknown): value is RecurrenceFrequency =>
  typeof value === 'string' && Object.hasOwn(RECURRENCE_FREQUENCIES, value)

/** The number of events that are planned if the host names neither a last day nor a number. */
export const USUAL_OCCURRENCES = 12

export interface RecurrenceRule {
  /** When the series begins; it is an occurrence only when it fits the frequency. */
  start: number
  /** The occurrences keep their time of day on the clocks of this zone. */
  timeZone: string
  frequency: RecurrenceFrequency
  /** "2025-03-04", the day itself included. */
  lastDay?: string | null
  /** Days on which nothing takes place. */
  excludedDays?: readonly string[]
}

/** The occurrences of a series, as instants; null if there is none before or after. */
export interface Recurrence {
  atOrAfter: (instant: number) => number | null
  atOrBefore: (instant: number) => number | null
}

const dayNumberOf = (wallTime: WallTime): number => Math.floor(wallTime / DAY_MS)

interface Steps {
  /** The time of the n-th step, null when its month has no such day. */
  at: (index: number) => WallTime | null
  /** The index of the step at a time, which may be off by one. */
  near: (wallTime: WallTime) => number
}

function stepsOf(start: WallTime, frequency: RecurrenceFrequency): Steps {
  const rule = RECURRENCE_FREQUENCIES[frequency]
  if ('days' in rule) {
    const stepMs = rule.days * DAY_MS
    return { at: (index) => start + index * stepMs, near: (time) => Math.floor((time - start) / stepMs) }
  }
  const first = new Date(start)
  const timeOfDay = start - dayNumberOf(start) * DAY_MS
  // `Date.UTC` would read the years 0 to 99 as 1900 to 1999.
  const dayIn = (month: number, day: number) => new Date(0).setUTCFullYear(first.getUTCFullYear(), month, day)
  const monthOf = (date: Date) => date.getUTCFullYear() * 12 + date.getUTCMonth()
  return {
    at(index) {
      const month = first.getUTCMonth() + index
      const lastDay = new Date(dayIn(month + 1, 0)).getUTCDate()
      const day = rule.monthDay === 'last' ? lastDay : first.getUTCDate()
      return day > lastDay ? null : dayIn(month, day) + timeOfDay
    },
    near: (time) => monthOf(new Date(time)) - monthOf(first),
  }
}

/** The occurrences of a repeating session; none if the rule's start is not a valid time. */
export function createRecurrence(rule: RecurrenceRule): Recurrence {
  const { timeZone, frequency, lastDay, excludedDays = [] } = rule
  const start = Math.floor(toWallTime(rule.start, timeZone) / 1000) * 1000
  const end = lastDay ? Date.parse(lastDay) + DAY_MS - 1 : Infinity
  const excluded = new Set(excludedDays.map((day) => dayNumberOf(Date.parse(day))))
  const steps = stepsOf(start, frequency)

  const takesPlace = (time: WallTime | null): time is WallTime =>
    time !== null && time <= end && !excluded.has(dayNumberOf(time))

  return {
    atOrAfter(instant) {
      for (let index = Math.max(0, steps.near(toWallTime(instant, timeZone)) - 1); ; index += 1) {
        const time = steps.at(index)
        // Not `time > end`: `time` is NaN beyond the last possible date, and the search must end
        // there, too.
        if (time !== null && !(time <= end)) return null
        if (!takesPlace(time)) continue
        const occurrence = wallTimeToInstant(time, timeZone)
        if (occurrence >= instant) return occurrence
      }
    },
    atOrBefore(instant) {
      const latest = Math.min(toWallTime(instant, timeZone), end)
      for (let index = steps.near(latest) + 1; index >= 0; index -= 1) {
        const time = steps.at(index)
        if (!takesPlace(time)) continue
        const occurrence = wallTimeToInstant(time, timeZone)
        if (occurrence <= instant) return occurrence
      }
      return null
    },
  }
}
