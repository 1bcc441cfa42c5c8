import { dateFormatOf, WEEKDAY } from './timeForms'

type Instant = string | number | Date | null | undefined

/** "2025-03-04": the UTC day of a moment, as records and the names of files write it. */
export const utcDayOf = (moment: Date | number | string = Date.now()): string =>
  new Date(moment).toISOString().slice(0, 10)

function formatUtc(instant: Instant, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(instant || NaN)
  return Number.isNaN(date.getTime())
    ? '—'
    : dateFormatOf('en-US', { ...options, timeZone: 'UTC' }).format(date)
}

/** "Friday, March 6". Days of payouts are UTC and English for everybody. */
export const formatUtcLongDate = (instant: Instant): string => formatUtc(instant, WEEKDAY)

/** "Mar 6". */
export const formatUtcShortDate = (instant: Instant): string =>
  formatUtc(instant, { month: 'short', day: 'numeric' })

/** "Mar 6, 2027", for days that can be a year away. */
export const formatUtcFullDate = (instant: Instant): string =>
  formatUtc(instant, { month: 'short', day: 'numeric', year: 'numeric' })

const MOST_OF_A_YEAR_MS = 300 * 86_400_000

/** ", 2027" after a day that is most of a year ago, else nothing: lists go back for years. */
export function yearIfOld(instant: Instant): string {
  const time = new Date(instant || NaN).getTime()
  return Date.now() - time > MOST_OF_A_YEAR_MS ? `, ${formatUtc(time, { year: 'numeric' })}` : ''
}

/** "Mar 6", or "Mar 6, 2027" when that is most of a year ago. */
export const formatUtcPastDate = (instant: Instant): string =>
  formatUtcShortDate(instant) + yearIfOld(instant)

/** "Mar 2 to 8" or "Mar 30 to Apr 5"; "Mar 2" for a single day. */
export function formatUtcDateRange(start: Instant, end: Instant): string {
  if (formatUtcShortDate(start) === formatUtcShortDate(end)) return formatUtcShortDate(start)
  const isOneMonth = formatUtc(start, { month: 'short' }) === formatUtc(end, { month: 'short' })
  return `${formatUtcShortDate(start)} to ${isOneMonth ? formatUtc(end, { day: 'numeric' }) : formatUtcShortDate(end)}`
}
