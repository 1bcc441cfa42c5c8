import { getIntlLocale } from '@/lib/language/activeLocale'
import type { Translate } from '@/lib/language/translate'
import { dateFormatOf } from '@/lib/time/dateFormatOf'

const formatWith =
  (options: Intl.DateTimeFormatOptions) =>
  (date: string, locale = getIntlLocale('en-US')) => {
    const time = Date.parse(date)
    return Number.isNaN(time) ? '-' : dateFormatOf(locale, options).format(time)
  }

export const formatAgencyDate = formatWith({ dateStyle: 'medium' })
export const formatAgencyTime = formatWith({ timeStyle: 'short' })
export const formatAgencyDateTime = formatWith({ dateStyle: 'medium', timeStyle: 'short' })

/** "12.5 GB"; below one gigabyte with a second decimal. */
export const formatAgencyStorage = (gigabytes = 0) =>
  `${gigabytes.toLocaleString(getIntlLocale('en-US'), { maximumFractionDigits: gigabytes < 1 ? 2 : 1 })} GB`

/** "2h 05m" */
export function formatAgencyDuration(seconds = 0): string {
  const minutes = Math.round(seconds / 60)
  return `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, '0')}m`
}

/** The first letters of the first and the last word. */
export function agencyInitials(name = ''): string {
  const [first = '', ...others] = name.trim().split(/\s+/)
  return [first, others.at(-1) ?? ''].map((word) => Array.from(word)[0]?.toUpperCase() ?? '').join('')
}

/** A status word with a capital, translated. */
export const formatStatus = (t: Translate, status: string) =>
  t(status.charAt(0).toUpperCase() + status.slice(1))

/** Whether any of the texts holds what was typed into a search field. */
export function matchesSearch(search: string, ...texts: (string | undefined)[]): boolean {
  const wanted = search.trim().toLowerCase()
  return texts.some((one = '') => one.toLowerCase().includes(wanted))
}
