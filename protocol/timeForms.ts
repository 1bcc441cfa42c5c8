const formats = new Map<string, Intl.DateTimeFormat>()

/**
 * Returns one shared format for a locale and its options, because creating a format is slow, and
 * lists need one for each row. Throws for an unknown time zone, like the constructor.
 */
export function dateFormatOf(
  locale: string | undefined,
  options: Intl.DateTimeFormatOptions,
): Intl.DateTimeFormat {
  const key = JSON.stringify([locale, options])
  const format = formats.get(key) ?? new Intl.DateTimeFormat(locale, options)
  formats.set(key, format)
  return format
}

/** "Friday, March 6" */
export const WEEKDAY = { weekday: 'long', month: 'long', day: 'numeric' } as const
/** "Tue, Mar 4, 2:05 PM" */
export const WEEKDAY_MOMENT = {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
} as const
/** "Tuesday, March 4, 2025 at 2:05 PM" */
export const FULL_DAY_TIME = { dateStyle: 'full', timeStyle: 'short' } as const
/** "Mar 4, 2025, 2:05:09 PM EST" */
export const EXACT_TIME = { dateStyle: 'medium', timeStyle: 'long' } as const
