/*
 * Turns the raw dates, sizes, durations and status words of agency records into display text.
 * Dates and times show '-' when the shared formatter returns an empty text.
 */
import { capitalize } from '@protocol/fields'
import { initialsOf } from '@/lib/initials'
import { getIntlLocale } from '@/lib/language/activeLocale'
import type { Translate } from '@/lib/language/translate'
import { formatDay, formatDayTime, formatMinutes, formatTimeOfDay } from '@/lib/time/formats'

export const formatAgencyDate = (date: string): string => formatDay(date, { english: 'en-US' }) || '-'
export const formatAgencyTime = (date: string): string => formatTimeOfDay(date, { english: 'en-US' }) || '-'
/**
 * The default locale is worked out at each call, not once at load, so a change of language shows
 * at the next render.
 */
export const formatAgencyDateTime = (date: string, locale = getIntlLocale('en-US')): string =>
  formatDayTime(date, { locale }) || '-'

/** "12.5 GB"; below one gigabyte with a second decimal. */
export const formatAgencyStorage = (gigabytes = 0) =>
  `${gigabytes.toLocaleString(getIntlLocale('en-US'), { maximumFractionDigits: gigabytes < 1 ? 2 : 1 })} GB`

/**
 * Seconds become minutes before formatting: 5400 is passed on as 90.
 */
export const formatAgencyDuration = (seconds = 0): string => formatMinutes(seconds / 60)

export const agencyInitials = initialsOf

/** A status word with a capital, translated. */
export const formatStatus = (t: Translate, status: string) => t(capitalize(status))
