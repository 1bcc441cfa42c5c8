import { getIntlLocale } from '@/lib/language/activeLocale'

/** The time of day of a notice, in the interface language. */
export function NoticeTime({ at }: { at: number }) {
  const date = new Date(at)
  return (
    <time dateTime={date.toISOString()} className="tabular-nums">
      {date.toLocaleTimeString(getIntlLocale(), { hour: '2-digit', minute: '2-digit' })}
    </time>
  )
}
