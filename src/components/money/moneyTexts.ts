import { formatInEnglish } from '@/lib/minorUnits'
import { dateFormatOf } from '@/lib/time/dateFormatOf'

type Instant = string | number | Date | null | undefined

/** "$1,234.56", in every interface language. */
export const formatCentsAsUsd = (cents?: number | null): string => formatInEnglish(cents ?? 0, 'USD')

/** "1,234.50", in every interface language. */
export const formatRewardAmount = (units?: number | null): string =>
  (units ?? 0).toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

function formatUtc(instant: Instant, options: Intl.DateTimeFormatOptions): string {
  const date = new Date(instant || NaN)
  return Number.isNaN(date.getTime())
    ? '—'
    : dateFormatOf('en-US', { ...options, timeZone: 'UTC' }).format(date)
}

/** "Friday, March 6". Days of payouts are UTC and English for everybody. */
export const formatUtcLongDate = (instant: Instant): string =>
  formatUtc(instant, { weekday: 'long', month: 'long', day: 'numeric' })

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
