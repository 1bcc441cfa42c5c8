import { parseTimeText, toDateText, toTimeText } from '@/lib/time/clockTexts'

/** A local date-and-time text in its two halves; either may be empty. */
export interface DateTimeParts {
  date: string
  time: string
}

export function splitDateTime(text?: string): DateTimeParts {
  const [date = '', time = ''] = (text ?? '').split('T')
  return { date, time: time.slice(0, 5) }
}

function clampDate(date: string, min: string, max: string): string {
  if (min && date < min) return min
  return max && date > max ? max : date
}

/** Joins day and time, moved into the bounds. */
export function joinDateTime(
  { date: wanted, time }: DateTimeParts,
  min: DateTimeParts,
  max: DateTimeParts,
): string {
  const date = clampDate(wanted, min.date, max.date)
  const minutes = parseTimeText(time)
  if (minutes === undefined) return `${date}T${time}`
  const earliest = date === min.date ? (parseTimeText(min.time) ?? 0) : 0
  const latest = date === max.date ? (parseTimeText(max.time) ?? Infinity) : Infinity
  return `${date}T${toTimeText(Math.min(Math.max(minutes, earliest), latest))}`
}

/** The day for a time that is chosen before any day. */
export const chooseDateFor = (current: DateTimeParts, min: DateTimeParts, max: DateTimeParts): string =>
  current.date || min.date || max.date || toDateText(new Date())
