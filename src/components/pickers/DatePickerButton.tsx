/*
 * Shows a day on a button and opens a month in a popover to change it. The parent owns the value
 * as text: it is parsed for the label and the calendar, and a chosen day goes back as text through
 * `onChange`. Only whether the popover is open is kept here.
 */
import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { parseDateText, toDateText } from '@/lib/time/clockTexts'
import { formatDateWithPattern, getDateFormatLocale } from '@/lib/time/datePatterns'
import { MonthCalendar } from './MonthCalendar'
import { nameTrigger, PICKER_TRIGGER_CLASSES } from './pickerTrigger'

export interface DatePickerButtonProps {
  /** "YYYY-MM-DD", or empty. So are the bounds. */
  value?: string
  onChange: (date: string) => void
  min?: string
  max?: string
  disabled?: boolean
  /**
   * An untranslated sentence, since the button translates it. It also names the popover when there
   * is no `aria-label`, which is used as it is given.
   */
  placeholder?: string
  className?: string
  id?: string
  'aria-label'?: string
}

const PLACEHOLDER = text('Pick a date')

/** Starts on a day, so that arrow keys work at once. The first focus would be a month button. */
function focusDay(event: Event): void {
  event.preventDefault()
  const popover = event.currentTarget as HTMLElement
  // Takes the first element in a table cell that the Tab key can reach. Without a match nothing
  // gets the focus here, as the default has been prevented.
  popover.querySelector<HTMLElement>('td [tabindex="0"]')?.focus()
}

/** A field for a day: a button that opens a month. */
export function DatePickerButton({
  value,
  onChange,
  min,
  max,
  disabled,
  placeholder = PLACEHOLDER,
  className,
  id,
  'aria-label': label,
}: DatePickerButtonProps) {
  const t = useTranslation()
  const locale = getDateFormatLocale(useUiLocale())
  const [isOpen, setIsOpen] = useState(false)
  const day = parseDateText(value)
  // For 2026-03-06 this gives "Fri, Mar 6, 2026" when `locale` is empty; otherwise the day stands
  // before the month, in the words of that locale.
  const shown = day
    ? formatDateWithPattern(day, locale ? 'EEE, d MMM yyyy' : 'EEE, MMM d, yyyy', { locale })
    : t(placeholder)

  const choose = (chosen: Date): void => {
    setIsOpen(false)
    onChange(toDateText(chosen))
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
        <CalendarDays aria-hidden />
        <span className={cn('min-w-0 flex-1', !day && 'text-muted-foreground')}>{shown}</span>
      </PopoverTrigger>
      <PopoverContent
        align="start"
        className="w-auto p-0"
        aria-label={label ?? t(placeholder)}
        onOpenAutoFocus={focusDay}
      >
        <MonthCalendar selected={day} min={parseDateText(min)} max={parseDateText(max)} onSelect={choose} />
      </PopoverContent>
    </Popover>
  )
}
