import { format, type Locale } from 'date-fns'
import { es } from 'date-fns/locale/es'
import { ptBR } from 'date-fns/locale/pt-BR'

/** Brazilians shorten "segunda" to "seg"; the library's abbreviated weekdays ("EEE") do not. */
const brazilian: Locale = {
  ...ptBR,
  localize: {
    ...ptBR.localize,
    day: (day, options) =>
      ptBR.localize.day(day, options?.width === 'abbreviated' ? { ...options, width: 'short' } : options),
  },
}

const LOCALES: Record<string, Locale | undefined> = { es, 'pt-BR': brazilian }

/** The words and habits of dates in an interface language; none for English, which patterns speak by themselves. */
export const getDateFormatLocale = (locale: string): Locale | undefined => LOCALES[locale]

/** A date written by a pattern ("MMMM d, yyyy", "p"). Throws if the value is not a date. */
export function formatDateWithPattern(
  date: Date | string | number,
  pattern: string,
  options?: { locale?: Locale },
): string {
  return format(date, pattern, options)
}
