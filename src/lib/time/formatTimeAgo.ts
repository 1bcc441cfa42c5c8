import { formatDistance } from 'date-fns'
import { getDateFormatLocale } from './datePatterns'
import { serverNow } from './serverNow'

/** "5 minutes ago" or "in 2 hours" in an interface language; empty if the value is not a date. */
export function formatTimeAgo(value: Date | string | number | null | undefined, locale: string): string {
  const date = new Date(value || NaN)
  if (Number.isNaN(date.getTime())) return ''
  return formatDistance(date, serverNow(), { addSuffix: true, locale: getDateFormatLocale(locale) })
}
