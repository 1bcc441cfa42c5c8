import { capitalize } from '@protocol/fields'
import { getIntlLocale } from '@/lib/language/activeLocale'
import type { Translate } from '@/lib/language/translate'
import { formatDay, formatDayTime, formatMinutes, formatTimeOfDay } from '@/lib/time/formats'

export const formatAgencyDate = (date: string): string => formatDay(date, { english: 'en-US' }) || '-'
export const formatAgencyTime = (date: string): string => formatTimeOfDay(date, { english: 'en-US' }) || '-'
export const formatAgencyDateTime = (date: string, locale = getIntlLocale('en-US')): string =>
  formatDayTime(date, { locale }) || '-'

/** "12.5 GB"; below one gigabyte with a second decimal. */
export const formatAgencyStorage = (gigabytes = 0) =>
  `${gigabytes.toLocaleString(getIntlLocale('en-US'), { maximumFractionDigits: gigabytes < 1 ? 2 : 1 })} GB`

export const formatAgencyDuration = (seconds = 0): string => formatMinutes(seconds / 60)

/** The first letters of the first and the last word. */
export function agencyInitials(name = ''): string {
  const [first = '', ...others] = name.trim().split(/\s+/)
  return [first, others.at(-1) ?? ''].map((word) => Array.from(word)[0]?.toUpperCase() ?? '').join('')
}

/** A status word with a capital, translated. */
export const formatStatus = (t: Translate, status: string) => t(capitalize(status))
