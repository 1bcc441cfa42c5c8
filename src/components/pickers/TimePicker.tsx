/*
 * Shows a time of day and lets people change it, with the system's input on touch devices and with
 * wheels in a popover elsewhere. The text props are read into one TimeWindow, which feeds the
 * shown text, the choice between the two forms and the form itself. Changes go straight to
 * onChange, and the new time shows once the caller passes it back as value.
 */
import { Clock } from 'lucide-react'
import { useState } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { getUiLocale } from '@/lib/language/activeLocale'
import { text, useTranslation, type Translate } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useMediaQuery } from '@/lib/look/mediaQueries'
import { isMobileRuntime } from '@/lib/platform/device'
import { twoDigits } from '@/lib/time/clockTexts'
import { formatTimeOfDay } from '@/lib/time/formats'
import { NativeTimeInput } from './NativeTimeInput'
import { nameTrigger, PICKER_TRIGGER_CLASSES } from './pickerTrigger'
import { fitsNativeInput, getHour, getPeriod, readTimeWindow, type TimeWindow } from './timeChoices'
import { TimeWheels } from './TimeWheels'

export interface TimePickerProps {
  /** "HH:MM" of a 24-hour day, or empty. So are the bounds. */
  value?: string
  onChange: (time: string) => void
  min?: string
  max?: string
  disabled?: boolean
  minuteStep?: number
  placeholder?: string
  className?: string
  id?: string
  'aria-label'?: string
}

/**
 * Translated only when shown. A placeholder from the caller passes through t as well.
 */
const PLACEHOLDER = text('Pick a time')

/**
 * The value counts minutes from midnight. 870 becomes 52,200,000 ms, which is 14:30 on the first
 * day of 1970 in UTC; formatting in UTC keeps the viewer's own zone from shifting it. The English
 * branch takes 870 % 60 = 30 as the minute.
 */
function describeTime(t: Translate, window: TimeWindow): string | undefined {
  if (window.value === undefined) return undefined
  // Only English uses a 12-hour clock here.
  if (getUiLocale() !== 'en') return formatTimeOfDay(new Date(window.value * 60_000), { timeZone: 'UTC' })
  const minute = twoDigits(window.value % 60)
  return `${getHour(window)}:${minute} ${getPeriod(window) === 'AM' ? t('AM') : t('PM')}`
}

/** People on touch devices know their system's own time wheel best. */
function useIsTouchDevice(): boolean {
  // A laptop with a touchscreen has some coarse pointer, but its main one is fine, so it gets the
  // wheels unless isMobileRuntime says otherwise.
  const hasCoarsePointer = useMediaQuery('(any-pointer: coarse)')
  const isCoarseFirst = useMediaQuery('(pointer: coarse)')
  return hasCoarsePointer && (isCoarseFirst || isMobileRuntime())
}

/** A field for a time of day. */
export function TimePicker({
  onChange,
  disabled,
  placeholder = PLACEHOLDER,
  className,
  id,
  'aria-label': label,
  ...texts
}: TimePickerProps) {
  const t = useTranslation()
  // Picking a time does not close the popover, so hour and minute can be set in one visit.
  const [isOpen, setIsOpen] = useState(false)
  const isTouchDevice = useIsTouchDevice()
  // The rest props hold value, min, max and minuteStep; a new prop not taken out above would land
  // here too. From here on, window means this time window and not the browser's global.
  const window = readTimeWindow(texts)
  const time = describeTime(t, window)
  const shown = time ?? t(placeholder)
  const shownText = <span className={cn('min-w-0 flex-1', !time && 'text-muted-foreground')}>{shown}</span>

  if (isTouchDevice && fitsNativeInput(window)) {
    return (
      <NativeTimeInput
        window={window}
        onChange={onChange}
        disabled={disabled}
        className={className}
        id={id}
        aria-label={label}
      >
        {shownText}
      </NativeTimeInput>
    )
  }
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        type="button"
        id={id}
        disabled={disabled}
        aria-label={nameTrigger(label, shown)}
        className={cn(PICKER_TRIGGER_CLASSES, className)}
      >
        <Clock aria-hidden />
        {shownText}
      </PopoverTrigger>
      <PopoverContent align="start" className="w-56 p-2" aria-label={label ?? t(placeholder)}>
        <TimeWheels window={window} onChange={onChange} />
      </PopoverContent>
    </Popover>
  )
}
