const formats = new Map<string, Intl.DateTimeFormat | undefined>()

function getFormat(timeZone: string): Intl.DateTimeFormat | undefined {
  if (formats.has(timeZone)) return formats.get(timeZone)
  let format: Intl.DateTimeFormat | undefined
  try {
    format = new Intl.DateTimeFormat(undefined, { timeZone, hour: 'numeric', minute: '2-digit' })
  } catch {
    // An unknown zone has no clock.
  }
  formats.set(timeZone, format)
  return format
}

/** What clocks in a zone show, in the browser's own manner; empty for a zone that doesn't exist. */
export function formatZoneClockTime(timeZone: string, date: Date): string {
  try {
    return getFormat(timeZone)?.format(date) ?? ''
  } catch {
    return ''
  }
}
