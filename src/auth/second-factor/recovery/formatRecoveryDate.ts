import { formatDayTime } from '@/lib/time/formats'
/** A time of a recovery request in the language of the page; empty for none. */
export function formatRecoveryDate(timeMs: number | null | undefined, locale: string): string {
  // English readers keep the habits of their own browser.
  return formatDayTime(timeMs, locale === 'en' ? {} : { locale })
}
