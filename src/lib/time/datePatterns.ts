import { format, type Locale } from 'date-fns'
import { es } from 'date-fns/locale/es'
import { ptBR } from 'date-fns/locale/pt-BR'

const LOCALES: Record<string, Locale | undefined> = { es, 'pt-BR': ptBR }

/** The words and habits of dates in an interface language; none for English, which patterns speak by themselves. */
export const getDateFormatLocale = (locale: string): Locale | undefined => LOCALES[locale]

/** A date written by a pattern ("MMMM d, yyyy", "p"). Throws for what is no date. */
export function formatDateWithPattern(
  date: Date | string | number,
  pattern: string,
  options?: { locale?: Locale },
): string {
  return format(date, pattern, options)
}
