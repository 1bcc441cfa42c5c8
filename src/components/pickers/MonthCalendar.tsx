/*
 * Draws a month as a table of whole weeks and reports the day that is pressed. Two states steer
 * it: the focused day, which is the grid's single tab stop, and the shown month. goTo sets both
 * together, so the tab stop lies in the shown month. Keys and header buttons both pass through
 * clampDay and goTo, but only keys move the browser's focus along. Moving around never selects:
 * the choice itself belongs to the caller, who passes it back as selected.
 */
import {
  addDays,
  addMonths,
  eachDayOfInterval,
  endOfMonth,
  endOfWeek,
  isSameDay,
  isSameMonth,
  startOfMonth,
  startOfWeek,
  type Locale,
} from 'date-fns'
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { Button } from '@/components/ui/Button'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { toDateText } from '@/lib/time/clockTexts'
import { formatDateWithPattern, getDateFormatLocale } from '@/lib/time/datePatterns'

interface MonthCalendarProps {
  selected?: Date
  min?: Date
  max?: Date
  /** Called with the chosen day, unless it was selected already. */
  onSelect: (day: Date) => void
}

/**
 * Returns the very same Date object when the day is within the bounds. The grid relies on this: it
 * disables a day if the result is not identical to it, so returning a copy would disable every
 * day. Grid days are local midnights and the comparison includes the time, so min has to be a
 * midnight too for its own day to stay open.
 */
const clampDay = (day: Date, min?: Date, max?: Date): Date => {
  if (min && day < min) return min
  return max && day > max ? max : day
}

/** How far the keys of a calendar go from a day. */
const KEY_STEPS: Record<string, (day: Date, weekStart: Date) => Date> = {
  ArrowLeft: (day) => addDays(day, -1),
  ArrowRight: (day) => addDays(day, 1),
  ArrowUp: (day) => addDays(day, -7),
  ArrowDown: (day) => addDays(day, 7),
  // The week start comes from the caller because it depends on the locale: Sunday in some, Monday
  // in others.
  Home: (_day, weekStart) => weekStart,
  End: (_day, weekStart) => addDays(weekStart, 6),
  // When the target month is shorter, date-fns takes its last day: a month back from 31 March is
  // 28 or 29 February.
  PageUp: (day) => addMonths(day, -1),
  PageDown: (day) => addMonths(day, 1),
}

/** One month of days in the interface language, for choosing a single one. */
export function MonthCalendar({ selected, min, max, onSelect }: MonthCalendarProps) {
  const locale = getDateFormatLocale(useUiLocale())
  // Read once on mount, so the mark for today stays put while the calendar is open.
  const [today] = useState(() => new Date())
  // These are starting values only. A later change of selected moves the highlight, but neither
  // the tab stop nor the month.
  const [focusDay, setFocusDay] = useState(() => selected ?? min ?? max ?? today)
  const [month, setMonth] = useState(() => startOfMonth(focusDay))
  const gridRef = useRef<HTMLTableElement>(null)
  // Tells a key move from other changes of focusDay. It is a ref because setting it must not cause
  // a render.
  const hasMovedByKey = useRef(false)

  // Focus has to wait for the render, since the target day may be in a month whose buttons did not
  // exist when the key was pressed. Without the flag, the calendar would grab focus on mount and
  // take it from the header buttons whenever they turn the month.
  useEffect(() => {
    if (!hasMovedByKey.current) return
    hasMovedByKey.current = false
    gridRef.current?.querySelector<HTMLElement>('button[tabindex="0"]')?.focus()
  }, [focusDay])

  // The grid is filled up to whole weeks with days of the neighbouring months. With weeks from
  // Monday, May 2024 runs from 29 April to 2 June: 35 days, cut into 5 rows of 7.
  const firstDay = startOfWeek(month, { locale })
  const days = eachDayOfInterval({ start: firstDay, end: endOfWeek(endOfMonth(month), { locale }) })
  const weeks = Array.from({ length: days.length / 7 }, (_, week) => days.slice(week * 7, week * 7 + 7))

  const goTo = (day: Date): void => {
    setFocusDay(day)
    setMonth(startOfMonth(day))
  }
  // Starts from the first of the shown month, then clamps: with min on 15 May, going back from
  // June gives 1 May, which becomes 15 May.
  const turnMonth = (by: number): void => goTo(clampDay(addMonths(month, by), min, max))
  const onKeyDown = (event: KeyboardEvent): void => {
    const step = KEY_STEPS[event.key]
    // Other keys keep their normal effect, so Tab leaves the grid and Enter or Space presses the
    // focused day.
    if (!step) return
    // Arrows, Home, End and the page keys would otherwise scroll the page as well.
    event.preventDefault()
    hasMovedByKey.current = true
    goTo(clampDay(step(focusDay, startOfWeek(focusDay, { locale })), min, max))
  }
  return (
    <div className="flex w-fit flex-col gap-2 p-3">
      <MonthHeader
        title={formatDateWithPattern(month, 'LLLL yyyy', { locale })}
        goBack={!min || min < month ? () => turnMonth(-1) : undefined}
        goOn={!max || max > endOfMonth(month) ? () => turnMonth(1) : undefined}
      />
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-element-to-interactive-role -- what calendars are to screen readers */}
      <table ref={gridRef} role="grid" className="border-separate border-spacing-0.5" onKeyDown={onKeyDown}>
        <WeekdayNames days={days.slice(0, 7)} locale={locale} />
        <tbody>
          {weeks.map((week) => (
            <tr key={toDateText(week[0] ?? month)}>
              {week.map((day) => (
                <DayCell
                  key={toDateText(day)}
                  day={day}
                  name={formatDateWithPattern(day, 'PPPP', { locale })}
                  isOutside={!isSameMonth(day, month)}
                  isSelected={selected !== undefined && isSameDay(day, selected)}
                  isToday={isSameDay(day, today)}
                  isTabStop={isSameDay(day, focusDay)}
                  isDisabled={clampDay(day, min, max) !== day}
                  onSelect={onSelect}
                />
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

interface MonthHeaderProps {
  title: string
  /** Missing if the bounds leave no day in that month. */
  goBack?: () => void
  /**
   * Missing when max is not after the end of the shown month.
   */
  goOn?: () => void
}

function MonthHeader({ title, goBack, goOn }: MonthHeaderProps) {
  const t = useTranslation()
  // The explicit button type keeps a press from submitting a surrounding form.
  const look = { type: 'button', variant: 'ghost', size: 'icon' } as const
  return (
    <div className="flex items-center justify-between">
      <Button {...look} aria-label={t('Go to previous month')} disabled={!goBack} onClick={goBack}>
        <ChevronLeft aria-hidden />
      </Button>
      <span aria-live="polite" className="text-sm font-medium first-letter:uppercase">
        {title}
      </span>
      <Button {...look} aria-label={t('Go to next month')} disabled={!goOn} onClick={goOn}>
        <ChevronRight aria-hidden />
      </Button>
    </div>
  )
}

/**
 * Takes the first row of the grid, so the names follow the locale's week start. The short name is
 * shown, and the full one is in abbr.
 */
function WeekdayNames({ days, locale }: { days: Date[]; locale?: Locale }) {
  return (
    <thead>
      <tr>
        {days.map((day) => (
          <th
            key={day.getDay()}
            scope="col"
            abbr={formatDateWithPattern(day, 'EEEE', { locale })}
            className="h-8 text-xs font-normal text-muted-foreground"
          >
            {formatDateWithPattern(day, 'EEEEEE', { locale })}
          </th>
        ))}
      </tr>
    </thead>
  )
}

interface DayCellProps {
  day: Date
  name: string
  isOutside: boolean
  isSelected: boolean
  isToday: boolean
  /**
   * Exactly one day is reachable with Tab; the others have tabIndex -1 and are reached with the
   * arrow keys.
   */
  isTabStop: boolean
  isDisabled: boolean
  onSelect: (day: Date) => void
}

function DayCell({
  day,
  name,
  isOutside,
  isSelected,
  isToday,
  isTabStop,
  isDisabled,
  onSelect,
}: DayCellProps) {
  return (
    <td aria-selected={isSelected} className="p-0">
      <button
        type="button"
        aria-label={name}
        aria-current={isToday ? 'date' : undefined}
        disabled={isDisabled}
        tabIndex={isTabStop ? 0 : -1}
        className={cn(
          'focus-ring grid size-9 place-items-center rounded-lg text-sm tabular-nums transition-colors hover:bg-accent pointer-coarse:size-11',
          'disabled:pointer-events-none disabled:opacity-35',
          isOutside && 'text-muted-foreground/85',
          isToday && 'font-semibold ring-1 ring-control ring-inset',
          isSelected && 'bg-primary text-primary-foreground ring-0 hover:bg-primary/85',
        )}
        onClick={() => !isSelected && onSelect(day)}
      >
        {day.getDate()}
      </button>
    </td>
  )
}
