/** A time of a recovery request in the language of the page; empty for none. */
export function formatRecoveryDate(timeMs: number | null | undefined, locale: string): string {
  if (!timeMs) return ''
  try {
    // English readers keep the habits of their own browser.
    const language = locale === 'en' ? undefined : locale
    return new Intl.DateTimeFormat(language, { dateStyle: 'medium', timeStyle: 'short' }).format(timeMs)
  } catch {
    return ''
  }
}
