import { formatDayTime } from '@/lib/time/formats'
/** A time of a recovery request in the language of the page; empty for none. */
export function formatRecoveryDate(timeMs: number | null | undefined, locale: string): string {
  // English readers get the form of dates that their browser prefers.
  return formatDayTime(timeMs, locale === 'en' ? {} : { locale })
}
