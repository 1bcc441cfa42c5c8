/*
 * Formats times as short or full dates and puts a translated "Unavailable" where the formatter
 * returns an empty text, so callers can print the result unchecked.
 */
import { translate } from '@/lib/language/translate'
import { formatDayTime, formatShortDay } from '@/lib/time/formats'

export const shortDate = (time: string): string => formatShortDay(time) || translate('Unavailable')
export const fullDate = (time: string): string => formatDayTime(time) || translate('Unavailable')

/** Month and day, with the whole moment as its hint. */
export const LibraryDate = ({ time }: { time: string }) => (
  <span title={fullDate(time)} className="whitespace-nowrap text-muted-foreground tabular-nums">
    {shortDate(time)}
  </span>
)
