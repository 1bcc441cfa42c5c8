import { text, useTranslation } from '@/lib/language/translate'
import { twoDigits } from '@/lib/time/clockTexts'
import { type Countdown, useCountdown } from '@/lib/time/useCountdown'
import type { LandingProps } from '../registrationTypes'

const UNITS = [
  ['days', text('Days')],
  ['hours', text('Hrs')],
  ['minutes', text('Min')],
  ['seconds', text('Sec')],
] as const

/** The time left until an event's start, while its page shows a countdown. */
export const useStartCountdown = ({ event, eventState }: Pick<LandingProps, 'event' | 'eventState'>) =>
  useCountdown(eventState.show_countdown ? event.date_time_start : null)

/** The time left as a row of boxes; the days only while there are any. */
export function CountdownBoxes({ label, value }: { label?: string; value: Countdown | null }) {
  const t = useTranslation()
  if (!value) return null
  return (
    <div role="timer" className="flex w-full flex-col gap-2 text-center">
      {label && <p className="text-xs font-medium text-muted-foreground">{label}</p>}
      <div className="flex gap-2">
        {UNITS.filter(([unit]) => unit !== 'days' || value.days > 0).map(([unit, name]) => (
          <p key={unit} className="flex flex-1 flex-col rounded-xl border bg-foreground/4 py-2">
            <span className="text-2xl font-semibold tabular-nums">{twoDigits(value[unit])}</span>
            <span className="text-xs text-muted-foreground">{t(name)}</span>
          </p>
        ))}
      </div>
    </div>
  )
}

/** Ticks by itself, so that nothing around it is drawn anew each second. */
export function StartCountdown({
  label,
  ...page
}: Pick<LandingProps, 'event' | 'eventState'> & { label?: string }) {
  return <CountdownBoxes label={label} value={useStartCountdown(page)} />
}
