/**
 * How screens write a day, a time of day or a length: one name for each form. The functions take
 * texts, numbers and dates, and return an empty text if the value is not a time. `formatTimeAgo`
 * ("5 minutes ago") has a file of its own, because it needs a library for its words.
 */
import { numberOf } from '@protocol/fields'
import { dateFormatOf, FULL_DAY_TIME, WEEKDAY, WEEKDAY_MOMENT } from '@protocol/timeForms'
import { getIntlLocale } from '../language/activeLocale'
import { readMoment, twoDigits } from './clockTexts'

export type Instant = Date | string | number

interface Reader {
  /** The zone whose time is shown; the device's own unless given. An unknown one gives no text. */
  timeZone?: string
  /** The kind of English while the interface speaks English; the device's own unless given. */
  english?: 'en-US'
  /** Formats by this locale, whatever language the interface has. */
  locale?: string
}

/** For a form that only one screen has. */
export function formatDateInTimeZone(
  instant: unknown,
  timeZone: string | undefined,
  form: Intl.DateTimeFormatOptions = { dateStyle: 'medium' },
  locale = getIntlLocale(),
): string {
  const moment = readMoment(instant)
  if (!moment) return ''
  try {
    return dateFormatOf(locale, { ...form, timeZone }).format(moment)
  } catch {
    return ''
  }
}

const inForm =
  (form: Intl.DateTimeFormatOptions) =>
  (instant: unknown, { timeZone, english, locale = getIntlLocale(english) }: Reader = {}): string =>
    formatDateInTimeZone(instant, timeZone, form, locale)

/** "Mar 4" */
export const formatShortDay = inForm({ month: 'short', day: 'numeric' })
/** "Mar 4, 2025" */
export const formatDay = inForm({ dateStyle: 'medium' })
/** "March 4, 2025" */
export const formatLongDay = inForm({ dateStyle: 'long' })
/** "3/4/2025" */
export const formatNumericDay = inForm({})
/** "Tuesday, March 4" */
export const formatWeekday = inForm(WEEKDAY)

/** "2:05 PM" */
export const formatTimeOfDay = inForm({ hour: 'numeric', minute: '2-digit' })
/** "02:05 PM", for times that stand below each other. */
export const formatEvenTimeOfDay = inForm({ hour: '2-digit', minute: '2-digit' })

/** "Mar 4, 2:05 PM" */
export const formatMoment = inForm({ month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
/** "Tue, Mar 4, 2:05 PM" */
export const formatWeekdayMoment = inForm(WEEKDAY_MOMENT)
/** "Mar 4, 2025, 2:05 PM" */
export const formatDayTime = inForm({ dateStyle: 'medium', timeStyle: 'short' })
/** "March 4, 2025 at 2:05 PM" */
export const formatLongDayTime = inForm({ dateStyle: 'long', timeStyle: 'short' })
/** "Tuesday, March 4, 2025 at 2:05 PM" */
export const formatFullDayTime = inForm(FULL_DAY_TIME)
/** "Mar 4, 2025, 2:05 PM EST" */
export const formatZonedDayTime = inForm({
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  timeZoneName: 'short',
})

/** "Mar 4", and "Mar 4, 2024" for a day of another year. */
export const formatRecentDay = (instant: unknown): string =>
  readMoment(instant)?.getFullYear() === new Date().getFullYear()
    ? formatShortDay(instant)
    : formatDay(instant)

/** "Mar 4, 2025" on the clocks of a zone. */
export const formatDateInZone = (instant: unknown, timeZone: string): string =>
  formatDay(instant, { timeZone })

/** "2:05 PM" on the clocks of a zone. */
export const formatTimeInZone = (instant: unknown, timeZone: string): string =>
  formatTimeOfDay(instant, { timeZone })

/** The same for the clocks of zone pickers. */
export const formatZoneClockTime = (timeZone: string, date: Date): string => formatTimeInZone(date, timeZone)

/** "EST", "GMT+5:30": the short name of a zone, which is written after a time. It changes with daylight saving. */
export function formatTimeZoneAbbreviation(instant: Instant, timeZone: string): string {
  try {
    const options = { timeZone, timeZoneName: 'short' } as const
    const parts = dateFormatOf(getIntlLocale(), options).formatToParts(new Date(instant))
    return parts.find((part) => part.type === 'timeZoneName')?.value ?? ''
  } catch {
    return ''
  }
}

const wholeSeconds = (seconds: unknown): number => Math.max(0, Math.floor(numberOf(seconds)))

/** A length of minutes as a clock: "1:05", "75:03". */
export function formatMinuteClock(seconds: unknown): string {
  const whole = wholeSeconds(seconds)
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}

/** A length as a clock that runs on: "01:05", and "1:15:03" from one hour on. */
export function formatElapsedClock(seconds: unknown): string {
  const whole = wholeSeconds(seconds)
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60]
  const clock = `${twoDigits(minutes)}:${twoDigits(whole % 60)}`
  return hours > 0 ? `${hours}:${clock}` : clock
}

/** A length as a clock: "1:05", and "1:15:03" from one hour on. */
export const formatPlaybackTime = (seconds: unknown): string =>
  wholeSeconds(seconds) < 3600 ? formatMinuteClock(seconds) : formatElapsedClock(seconds)

/** A length in words: "45m", and "2h 5m" from one hour on. */
export function formatMinutes(value: unknown): string {
  const minutes = Math.max(0, Math.round(numberOf(value)))
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}
