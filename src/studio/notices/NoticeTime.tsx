import { formatEvenTimeOfDay } from '@/lib/time/formats'

/** The time of day of a notice, in the interface language. */
export function NoticeTime({ at }: { at: number }) {
  const date = new Date(at)
  return (
    <time dateTime={date.toISOString()} className="tabular-nums">
      {formatEvenTimeOfDay(date)}
    </time>
  )
}
