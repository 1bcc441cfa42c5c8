import { getIntlLocale } from '../language/activeLocale'
import { dateFormatOf } from './dateFormatOf'

/** What clocks in a zone show, in the manner of the interface's language; empty for a zone that doesn't exist. */
export function formatZoneClockTime(timeZone: string, date: Date): string {
  try {
    return dateFormatOf(getIntlLocale(), { timeZone, hour: 'numeric', minute: '2-digit' }).format(date)
  } catch {
    return ''
  }
}
