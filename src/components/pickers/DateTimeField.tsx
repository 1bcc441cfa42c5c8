/*
 * Edits a local date-time text through a date button and a time picker that share one value. The
 * value and both bounds are split into a date part and a time part; each picker works on its own
 * part, and the two are joined again before onChange. No state is kept here, so the caller must
 * pass the new text back as value for a change to show.
 */
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { DatePickerButton } from './DatePickerButton'
import { chooseDateFor, joinDateTime, splitDateTime } from './dateTimeText'
import { TimePicker } from './TimePicker'

export interface DateTimeFieldProps {
  /** "YYYY-MM-DDTHH:MM" on the local clock, or empty. So are the bounds. */
  value?: string
  onChange: (dateTime: string) => void
  min?: string
  max?: string
  disabled?: boolean
  minuteStep?: number
  datePlaceholder?: string
  timePlaceholder?: string
  /** The time that a newly chosen day starts with. */
  defaultTime?: string
  className?: string
  id?: string
  'aria-label'?: string
}

/** A day and a time of day, edited side by side as one value. */
export function DateTimeField({
  value,
  onChange,
  min,
  max,
  disabled,
  minuteStep,
  datePlaceholder,
  timePlaceholder,
  defaultTime = '09:00',
  className,
  id,
  'aria-label': label,
}: DateTimeFieldProps) {
  const t = useTranslation()
  const current = splitDateTime(value)
  // A bound's time reaches the time picker only while the current day is the bound's own day: with
  // min 2024-05-10T14:00, 10 May gets 14:00 as its earliest time, while 11 May gets none.
  const earliest = splitDateTime(min)
  const latest = splitDateTime(max)

  // An empty date skips the join and goes out as it is, which clears the time as well. Otherwise
  // the present time is kept, or defaultTime fills in.
  const changeDate = (date: string): void =>
    onChange(date && joinDateTime({ date, time: current.time || defaultTime }, earliest, latest))
  // A time can be picked before there is a day, so chooseDateFor settles the day first.
  const changeTime = (time: string): void =>
    onChange(joinDateTime({ date: chooseDateFor(current, earliest, latest), time }, earliest, latest))

  return (
    <div className={cn('flex flex-wrap gap-2', className)}>
      <DatePickerButton
        id={id}
        value={current.date}
        onChange={changeDate}
        min={earliest.date}
        max={latest.date}
        disabled={disabled}
        placeholder={datePlaceholder}
        aria-label={label && t('{label} date', { label })}
        className="w-auto min-w-[150px] flex-1 max-md:min-w-47"
      />
      <TimePicker
        value={current.time}
        onChange={changeTime}
        min={current.date && current.date === earliest.date ? earliest.time : undefined}
        max={current.date && current.date === latest.date ? latest.time : undefined}
        disabled={disabled}
        minuteStep={minuteStep}
        placeholder={timePlaceholder}
        aria-label={label && t('{label} time', { label })}
        className="w-[132px] max-md:min-w-38 max-md:flex-1"
      />
    </div>
  )
}
