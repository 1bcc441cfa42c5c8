const formats = new Map<string, Intl.DateTimeFormat>()

/**
 * The one format for a locale and its options: making a format costs far more than using it, and lists ask for each
 * row. It throws for an unknown zone, as the constructor does.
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
