import { getIntlLocale } from '@/lib/language/activeLocale'
import { dateFormatOf } from './dateFormatOf'

export type Instant = Date | string | number

/** The instant in the words and order of the interface language; empty for what is no date or no zone. */
export function formatDateInTimeZone(
  instant: Instant,
  timeZone: string,
  options: Intl.DateTimeFormatOptions = { dateStyle: 'medium' },
): string {
  try {
    return dateFormatOf(getIntlLocale(), { ...options, timeZone }).format(new Date(instant))
  } catch {
    return ''
  }
}

/** The calendar day of an instant, as people in that zone have it. */
export const formatDateInZone = (instant: Instant, timeZone: string): string =>
  formatDateInTimeZone(instant, timeZone, { dateStyle: 'medium' })

/** The time of day of an instant in a zone. */
export const formatTimeInZone = (instant: Instant, timeZone: string): string =>
  formatDateInTimeZone(instant, timeZone, { hour: 'numeric', minute: '2-digit' })

/** The short label written after a time: "EST", "GMT+5:30". It changes with daylight saving. */
export function formatTimeZoneAbbreviation(instant: Instant, timeZone: string): string {
  try {
    const options = { timeZone, timeZoneName: 'short' } as const
    const parts = dateFormatOf(getIntlLocale(), options).formatToParts(new Date(instant))
    return parts.find((part) => part.type === 'timeZoneName')?.value ?? ''
  } catch {
    return ''
  }
}
