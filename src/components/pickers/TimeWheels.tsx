/*
 * Offers the parts of a time in columns, and every press gives onChange a complete time. A press
 * changes one part, and chooseTime works out the new time from it and the current window. The same
 * window decides what is marked and what is disabled, so the columns agree without any state of
 * their own. The interface language picks the layout: 24 hours, or 12 hours with an AM/PM column.
 */
import { useEffect, useRef } from 'react'
import { getUiLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { twoDigits } from '@/lib/time/clockTexts'
import {
  chooseTime,
  getHour,
  getPeriod,
  HOURS,
  isHourDisabled,
  isMinuteDisabled,
  isPeriodDisabled,
  listMinutes,
  periodOf,
  type Period,
  type TimeWindow,
} from './timeChoices'
import { WHEEL_CHOSEN_CLASSES, WHEEL_OPTION_CLASSES, WheelList } from './WheelList'

const HOUR_OPTIONS = HOURS.map((hour) => ({ value: hour as number, label: String(hour) }))
const DAY_HOUR_OPTIONS = Array.from({ length: 24 }, (_, hour) => ({ value: hour, label: String(hour) }))
const PERIODS: readonly Period[] = ['AM', 'PM']

/**
 * Scrolls an option to the middle of its column. It uses offsets, because the popover may still be
 * growing, which changes the option's box.
 */
function centerOption(option: HTMLElement | null): void {
  // The option is missing when nothing in the column is chosen, and then the scroll position is
  // left alone.
  const column = option?.parentElement
  if (!option || !column) return
  // For an option at offset 400 with a height of 40 in a column 200 high, this gives 400 + 20 -
  // 100 = 320. offsetTop counts from the nearest positioned ancestor, so the sum is right only if
  // that is the column.
  column.scrollTop = option.offsetTop + option.offsetHeight / 2 - column.clientHeight / 2
}

/** Hour and minute side by side; in English, whose clocks count to twelve, also the half of the day. */
export function TimeWheels({ window, onChange }: { window: TimeWindow; onChange: (time: string) => void }) {
  const t = useTranslation()
  const countsTo24 = getUiLocale() !== 'en'
  // Without a value the 24-hour form gives NaN, which equals no hour, so none is marked. With 870
  // it gives 14.
  const chosenHour = countsTo24 ? Math.floor((window.value ?? NaN) / 60) : getHour(window)
  // On the 24-hour clock the hour itself settles the half of the day. On the 12-hour clock it
  // cannot, so a pressed hour stays in the current half.
  const periodFor = (hour: number) => (countsTo24 ? periodOf(hour) : getPeriod(window))
  const hourRef = useRef<HTMLButtonElement>(null)
  const minuteRef = useRef<HTMLButtonElement>(null)
  // Runs once, on mount: later picks must not make the columns jump under the pointer. The frame
  // gives the popover time to be laid out, and the cleanup drops the request if the wheels close
  // first.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      centerOption(hourRef.current)
      centerOption(minuteRef.current)
    })
    return () => cancelAnimationFrame(frame)
  }, [])

  const minutes = listMinutes(window).map((minute) => ({
    value: minute,
    label: twoDigits(minute),
  }))
  return (
    <div className="flex gap-1">
      <WheelList
        label={t('Hour')}
        options={countsTo24 ? DAY_HOUR_OPTIONS : HOUR_OPTIONS}
        isSelected={(hour) => hour === chosenHour}
        isDisabled={(hour) => isHourDisabled(window, hour, periodFor(hour))}
        onSelect={(hour) => onChange(chooseTime(window, { hour, period: periodFor(hour) }))}
        scrollRefForSelected={hourRef}
      />
      <WheelList
        label={t('Min')}
        options={minutes}
        isSelected={(minute) => window.value !== undefined && minute === window.value % 60}
        isDisabled={(minute) => isMinuteDisabled(window, minute)}
        onSelect={(minute) => onChange(chooseTime(window, { minute }))}
        scrollRefForSelected={minuteRef}
      />
      {!countsTo24 && (
        <fieldset aria-label={t('AM/PM')} className="flex min-w-0 flex-1 flex-col gap-1">
          <span aria-hidden className="text-center text-xs text-muted-foreground">
            {t('AM/PM')}
          </span>
          <div className="py-5.5">
            {PERIODS.map((period) => {
              // Both halves have a button, and one without a possible time is disabled rather than
              // hidden.
              const isChosen = period === getPeriod(window)
              return (
                <button
                  key={period}
                  type="button"
                  aria-pressed={isChosen}
                  disabled={isPeriodDisabled(window, period)}
                  onClick={() => onChange(chooseTime(window, { period }))}
                  className={cn(WHEEL_OPTION_CLASSES, isChosen && WHEEL_CHOSEN_CLASSES)}
                >
                  {period === 'AM' ? t('AM') : t('PM')}
                </button>
              )
            })}
          </div>
        </fieldset>
      )}
    </div>
  )
}
