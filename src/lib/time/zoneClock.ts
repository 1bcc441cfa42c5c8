import { dateFormatOf } from './dateFormatOf'

/** What clocks in a zone show, in the browser's own manner; empty for a zone that doesn't exist. */
export function formatZoneClockTime(timeZone: string, date: Date): string {
  try {
    return dateFormatOf(undefined, { timeZone, hour: 'numeric', minute: '2-digit' }).format(date)
  } catch {
    return ''
  }
}
