import { getIntlLocale } from '@/lib/language/activeLocale'
import { translate } from '@/lib/language/translate'
import { dateFormatOf } from '@/lib/time/dateFormatOf'

const formatted = (options: Intl.DateTimeFormatOptions) => (time: string) =>
  Number.isNaN(Date.parse(time))
    ? translate('Unavailable')
    : dateFormatOf(getIntlLocale(), options).format(new Date(time))

export const shortDate = formatted({ month: 'short', day: 'numeric' })
export const fullDate = formatted({ dateStyle: 'medium', timeStyle: 'short' })

/** Month and day, with the whole moment as its hint. */
export const LibraryDate = ({ time }: { time: string }) => (
  <span title={fullDate(time)} className="whitespace-nowrap text-muted-foreground tabular-nums">
    {shortDate(time)}
  </span>
)
