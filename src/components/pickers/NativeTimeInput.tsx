/*
 * Lays an invisible time input over a styled label, so a press lands on the real input while the
 * children show the value. The TimeWindow supplies value, bounds and step, and getNativeLimits
 * turns the bounds into what the input gets. Each text from the input passes through
 * readNativeTime before it may reach onChange.
 */
import { Clock } from 'lucide-react'
import { useReducer, type ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { toTimeText } from '@/lib/time/clockTexts'
import { PICKER_TRIGGER_CLASSES } from './pickerTrigger'
import { getNativeLimits, readNativeTime, type TimeWindow } from './timeChoices'

interface NativeTimeInputProps {
  window: TimeWindow
  onChange: (time: string) => void
  disabled?: boolean
  className?: string
  id?: string
  'aria-label'?: string
  /** The shown text. */
  children: ReactNode
}

/** Looks like the other pickers; a press opens the system's own time wheel. */
export function NativeTimeInput({
  window,
  onChange,
  disabled = false,
  className,
  id,
  'aria-label': label,
  children,
}: NativeTimeInputProps) {
  const t = useTranslation()
  // Counts only to force a render. After a refused text window.value is unchanged, and the render
  // puts that value back into the input.
  const [, showValueAgain] = useReducer((count: number) => count + 1, 0)
  // Times here are minutes, but the input's step is in seconds: a step of 15 becomes 900. Empty
  // limits switch the field off and leave out min and max.
  const limits = getNativeLimits(window)
  const isOff = disabled || limits.isEmpty

  const change = (text: string): void => {
    const time = readNativeTime(window, text)
    // Only undefined means refused; an empty string would still be passed on.
    if (time === undefined) showValueAgain()
    else onChange(time)
  }
  return (
    <label
      className={cn(
        PICKER_TRIGGER_CLASSES,
        'relative min-w-46 basis-full focus-within:border-ring focus-within:ring-2 focus-within:ring-ring/35 sm:basis-auto',
        isOff && 'cursor-not-allowed opacity-50',
        className,
      )}
    >
      <Clock aria-hidden />
      <span aria-hidden className="contents">
        {children}
      </span>
      <input
        type="time"
        id={id}
        aria-label={label || t('Time')}
        value={window.value === undefined ? '' : toTimeText(window.value)}
        min={limits.isEmpty ? undefined : toTimeText(limits.min)}
        max={window.max === undefined || limits.isEmpty ? undefined : toTimeText(limits.max)}
        step={window.step * 60}
        disabled={isOff}
        onChange={(event) => change(event.target.value)}
        className="absolute inset-0 size-full cursor-pointer opacity-0 disabled:cursor-not-allowed"
      />
    </label>
  )
}
