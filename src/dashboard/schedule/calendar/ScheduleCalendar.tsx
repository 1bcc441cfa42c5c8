/*
 * Draws one month of sessions with its navigation, weekday row, day grid and colour legend. The
 * shown date steers it all: the header replaces it, buildMonthGrid turns it and the sessions into
 * days, and the days are handed to the cells. Wide viewports get cells whose entries can be
 * dragged from day to day, while narrow ones get dots and a list of the chosen day's entries
 * underneath. Nothing is stored here: presses and drops go out through the callbacks, and the grid
 * changes once new meetings come in as props.
 */
import { addMonths } from 'date-fns/addMonths'
import { ChevronLeft, ChevronRight, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '@/components/ui/Button'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { useTranslation } from '@/lib/language/translate'
import { useIsNarrowViewport } from '@/lib/look/mediaQueries'
import { formatDateInTimeZone, formatTimeZoneAbbreviation, formatWeekday } from '@/lib/time/formats'
import { getViewerTimeZone } from '@/lib/time/timeZones'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { SESSION_KINDS } from '../sessionKinds'
import { CompactDay, DayCell, DayEntries } from './days'
import { buildMonthGrid, type CalendarDay, dayKeyOf, WEEKDAY_LABELS } from './monthGrid'

export interface ScheduleCalendarProps {
  /** The meetings are still loading, so no day is called empty. */
  isPending?: boolean
  meetings: readonly SessionRecord[]
  /**
   * Gets the day as "yyyy-MM-dd". Without it no day offers to add a session.
   */
  onSelectDate?: (day: string) => void
  /** For a series, it gets a copy with the start of the pressed meeting. */
  onEditMeeting?: (entry: SessionRecord) => void
  /**
   * Without it entries can't be dragged. Every day of the grid takes a drop, also one that has
   * passed or the one the entry came from, so the callee has to refuse what it doesn't want.
   */
  onDragDrop?: (entry: SessionRecord, day: string) => void
  /**
   * Counts as true when left out. False takes away the add buttons, while entries can still be
   * pressed and dragged.
   */
  canCreateMeetings?: boolean
  /**
   * Decides only whether the legend names webinars; those that exist are drawn in the grid either
   * way.
   */
  canCreateWebinars?: boolean
  canCreateLiveStreams?: boolean
}

/** The zone's name in a month: both names where the clocks change in it. */
function zoneNamesIn(month: Date, zone: string): string {
  const [year, index] = [month.getFullYear(), month.getMonth()]
  // Day 0 of the next month is the last day of this one: for March, index 2, the pair is 1 March
  // at 00:00 and 31 March at 23:00. The late hour lets a clock change on the last day itself
  // count.
  const ends = [new Date(year, index, 1), new Date(year, index + 1, 0, 23)]
  // The Set drops a repeated name and keeps the order, so a month with a change reads like "CET /
  // CEST" and any other shows one name.
  return [...new Set(ends.map((end) => formatTimeZoneAbbreviation(end, zone)))].join(' / ')
}

/**
 * Hands over a whole date, whose day also becomes the chosen one. Today gives the present moment.
 * The arrows use addMonths, which cuts the day to the length of the target month: from 31 January,
 * next leads to the last day of February.
 */
function MonthHeader({ month, onChange }: { month: Date; onChange: (month: Date) => void }) {
  const t = useTranslation()
  const zone = getViewerTimeZone()
  return (
    <header className="flex items-center gap-1 p-3 pl-4 sm:p-4">
      <div className="min-w-0 flex-1">
        <h2
          aria-live="polite"
          className="text-lg font-semibold tracking-tight first-letter:uppercase sm:text-xl"
        >
          {formatDateInTimeZone(month, zone, { month: 'long', year: 'numeric' })}
        </h2>
        <p className="text-xs text-muted-foreground">
          {t('Your time · {zone}', { zone: zoneNamesIn(month, zone) })}
        </p>
      </div>
      <Button variant="outline" size="sm" className="mr-1" onClick={() => onChange(new Date())}>
        {t('Today')}
      </Button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Previous month')}
        onClick={() => onChange(addMonths(month, -1))}
      >
        <ChevronLeft aria-hidden />
      </Button>
      <Button
        variant="ghost"
        size="icon"
        aria-label={t('Next month')}
        onClick={() => onChange(addMonths(month, 1))}
      >
        <ChevronRight aria-hidden />
      </Button>
    </header>
  )
}

function DayAgenda({
  day,
  isPending,
  onEdit,
  onAdd,
}: {
  day: CalendarDay
  isPending?: boolean
  onEdit?: (session: SessionRecord) => void
  /**
   * Left out for a day on which nothing can be planned, and then the button is missing.
   */
  onAdd?: () => void
}) {
  const t = useTranslation()
  return (
    <div className="mt-1 flex flex-col gap-2 border-t p-4">
      <h3 className="text-sm font-semibold first-letter:uppercase">{formatWeekday(day.date)}</h3>
      <DayEntries entries={day.entries} className="min-h-11 gap-2 px-3 text-sm" onEdit={onEdit} />
      {!isPending && day.entries.length === 0 && (
        <p className="text-sm text-muted-foreground">{t('Nothing is scheduled on this day.')}</p>
      )}
      {onAdd && (
        <Button variant="outline" onClick={onAdd}>
          <Plus aria-hidden />
          {t('Schedule on this day')}
        </Button>
      )}
    </div>
  )
}

/**
 * Takes all props of the calendar but reads just these two flags. Meetings are named whatever
 * canCreateMeetings says.
 */
function Legend({ canCreateWebinars = true, canCreateLiveStreams = true }: ScheduleCalendarProps) {
  const t = useTranslation()
  const { meeting, webinar, live_stream } = SESSION_KINDS
  const kinds = [
    meeting,
    ...(canCreateWebinars ? [webinar] : []),
    ...(canCreateLiveStreams ? [live_stream] : []),
  ]
  return (
    <ul className="flex flex-wrap gap-x-5 gap-y-1 border-t px-4 py-3 text-xs text-muted-foreground">
      {kinds.map(({ label, color }) => (
        <li key={label} className="flex items-center gap-2">
          <span className="size-2 rounded-full" style={{ background: color }} />
          {t(label)}
        </li>
      ))}
    </ul>
  )
}

/** A month of sessions, on the clocks of the viewer. */
export function ScheduleCalendar(props: ScheduleCalendarProps) {
  const t = useTranslation()
  const { meetings, onSelectDate, onEditMeeting, onDragDrop, canCreateMeetings = true } = props
  const isCompact = useIsNarrowViewport()
  // Read from the clock hook instead of being fixed at mount, so that the mark of today and the
  // days open for planning can move on. Keys are compared as text, which works because
  // "yyyy-MM-dd" sorts by date: "2025-03-09" comes before "2025-03-10".
  const today = dayKeyOf(useMinuteBoundaryClock())
  // A day of the shown month; on a phone the one whose entries are listed.
  const [shown, setShown] = useState(() => new Date())
  // Kept here because the cell that a drag starts in and the one it ends in are siblings. While it
  // is null, the cells get no onDrop and so accept nothing.
  const [dragged, setDragged] = useState<SessionRecord | null>(null)
  // A tick of the clock or the start of a drag leaves the layout as it is, as long as the caller
  // passes the same array again.
  const days = useMemo(() => buildMonthGrid(shown, meetings), [shown, meetings])
  // Found by key, since the shown date may carry a time of day while the grid's dates are
  // midnights. It is an element of days itself, so isChosen can compare by identity.
  const chosen = days.find(({ key }) => key === dayKeyOf(shown))

  /** Nothing can be planned on a day that has passed. */
  const adderOf = ({ key, isInMonth }: CalendarDay) =>
    canCreateMeetings && isInMonth && key >= today && onSelectDate ? () => onSelectDate(key) : undefined
  // Ends the drag before the owner hears of it. The entry's own dragend may not arrive if the
  // entry has left the page by then.
  function drop(session: SessionRecord, day: string) {
    setDragged(null)
    onDragDrop?.(session, day)
  }

  // The grid's key is its first day, so a month with other weeks mounts anew and fades in, while
  // choosing a day in the same month keeps the cells. Pressing a compact day of a neighbouring
  // month turns the calendar to that month.
  return (
    <section aria-label={t('Calendar')} className="overflow-hidden rounded-xl border bg-card">
      <MonthHeader month={shown} onChange={setShown} />
      <div aria-hidden className="grid grid-cols-7 pb-2 text-xs font-medium text-muted-foreground">
        {WEEKDAY_LABELS.map((label) => (
          <span key={label} className={isCompact ? 'text-center' : 'px-3'}>
            {t(label)}
          </span>
        ))}
      </div>
      <div key={days[0]?.key} className="grid grid-cols-7 motion-safe:animate-fade-in">
        {days.map((day) =>
          isCompact ? (
            <CompactDay
              key={day.key}
              day={day}
              isToday={day.key === today}
              isChosen={day === chosen}
              onChoose={() => setShown(day.date)}
            />
          ) : (
            <DayCell
              key={day.key}
              day={day}
              isToday={day.key === today}
              onAdd={adderOf(day)}
              onEdit={onEditMeeting}
              onDrag={onDragDrop && setDragged}
              onDrop={dragged ? () => drop(dragged, day.key) : undefined}
            />
          ),
        )}
      </div>
      {isCompact && chosen && (
        <DayAgenda day={chosen} isPending={props.isPending} onEdit={onEditMeeting} onAdd={adderOf(chosen)} />
      )}
      <Legend {...props} />
    </section>
  )
}
