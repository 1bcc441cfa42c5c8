import { useUiLocale } from '@/lib/language/LocaleScope'
import { formatDateInTimeZone } from '@/lib/time/formats'
import { readEventStart } from '@/public/model/event-state/readEventStart'
import { type EventLike, toInstant } from '@/public/model/eventFields'

/** When an event is planned to begin, on the reader's clock: "January 5 at 3:05 PM"; empty without a plan. */
export function useStartLabel(event: EventLike): string {
  const locale = useUiLocale()
  const start = readEventStart(event)
  const instant = toInstant(start)
  if (instant === null) return start
  const parts = { month: 'long', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const
  return formatDateInTimeZone(instant, undefined, parts, locale)
}
