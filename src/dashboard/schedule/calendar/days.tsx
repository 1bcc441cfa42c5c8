/*
 * Renders a single calendar day in two shapes: a full cell with session buttons and drop handling,
 * or a small button with dots. A drag runs through the owner: an entry reports its session with
 * onDrag, the owner then gives the cells an onDrop, and only with that does a cell accept the
 * drop. A press goes out through onEdit with a copy of the session that carries the start of the
 * pressed meeting. The status is worked out for each entry, so one meeting of a series can look
 * completed while the next does not.
 */
import { Plus, Repeat } from 'lucide-react'
import { type CSSProperties, type DragEvent, useState } from 'react'
import { listOf, textOf } from '@protocol/fields'
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui/Popover'
import {
  getScheduledSessionId,
  invitingHostOf,
  scheduledSessionStatus,
  scheduledSessionTitle,
  scheduledSessionType,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatTimeInZone, formatWeekday } from '@/lib/time/formats'
import { getViewerTimeZone } from '@/lib/time/timeZones'
import { kindOfType, SESSION_KINDS } from '../sessionKinds'
import type { CalendarDay, CalendarEntry } from './monthGrid'
import './calendar.css'

/**
 * Holds for the cells and the dots alike. Of five entries a cell shows three and "+2 more"; a
 * compact day shows three dots and no count.
 */
const MAX_SHOWN = 3

/**
 * The stored type goes through kindOfType first, because the result has to be a key of
 * SESSION_KINDS.
 */
const kindOf = ({ session }: CalendarEntry) => SESSION_KINDS[kindOfType(scheduledSessionType(session))]
/** A run that began less than this before or after a meeting's start is that meeting. */
const NEAR_MS = 2 * 60 * 60_000

/** Whether this meeting of a series took place. The series may have been cancelled later. */
const wasHeld = ({ session, start }: CalendarEntry) =>
  session.recurringEvent === true &&
  listOf(session.runStarts).some((run) => Math.abs(Date.parse(textOf(run)) - +start) < NEAR_MS)

/**
 * Meetings of a series share the session's id, so the start in milliseconds is added to keep the
 * React keys of one list apart.
 */
const keyOf = ({ session, start }: CalendarEntry) => `${getScheduledSessionId(session)} ${+start}`

/**
 * Passed on unchanged from the cell to each button, also to those in the popover.
 */
interface EntryActions {
  onEdit?: (session: SessionRecord) => void
  /** Told the entry's session when a drag begins, and null when it ends. */
  onDrag?: (session: SessionRecord | null) => void
}

/**
 * One meeting as a button. It can be dragged unless it belongs to a series, is marked
 * presenterOnly or no onDrag is given; a press works in all these cases.
 */
function EntryButton({
  entry,
  onEdit,
  onDrag,
  className,
}: EntryActions & { entry: CalendarEntry; className?: string }) {
  const t = useTranslation()
  const { session, start } = entry
  const { icon: Icon, color } = kindOf(entry)
  const [time, host] = [formatTimeInZone(start, getViewerTimeZone()), invitingHostOf(session)]
  const whose = host && t('Hosted by {name}', { name: host })
  // Without an inviting host the second part is dropped by the filter, so no separator is left
  // dangling.
  const title = [scheduledSessionTitle(session), whose].filter(Boolean).join(' · ')
  // Serves as tooltip in place of the title, as last part of the accessible name and as the switch
  // for the repeat icon. For a single session it is empty, which turns all three off.
  const seriesNote = session.recurringEvent ? t('Edit the whole series') : ''
  // A meeting that was held counts as completed even if its series is cancelled now. For a 10:00
  // meeting a run begun at 11:59 counts and one begun at 12:00 does not. A run whose date can't be
  // parsed gives NaN, which is never below the limit.
  const status = wasHeld(entry) ? 'completed' : scheduledSessionStatus(session)
  // Others see it by the entry's look.
  const statusNotes: Record<string, string | undefined> = { cancelled: t('Cancelled'), draft: t('Draft') }
  function beginDrag({ dataTransfer }: DragEvent) {
    dataTransfer.effectAllowed = 'move'
    // Some browsers start no drag without data. The drop doesn't read this text: the session
    // itself travels through onDrag and the owner's state.
    dataTransfer.setData('text/plain', title)
    onDrag?.(session)
  }
  // The dragend handler also runs when a drag is given up outside any cell, so the owner's state
  // is cleared then too.
  return (
    <button
      type="button"
      aria-label={[`${time} ${title}`, statusNotes[status], seriesNote].filter(Boolean).join(' · ')}
      title={seriesNote || title}
      data-status={status}
      draggable={Boolean(onDrag) && !session.recurringEvent && !session.presenterOnly}
      onDragStart={beginDrag}
      onDragEnd={() => onDrag?.(null)}
      onClick={() => onEdit?.({ ...session, scheduled_start: start.toISOString() })}
      style={{ '--kind': color } as CSSProperties}
      className={cn('hv-calendar-entry focus-ring @container', className)}
    >
      <Icon aria-hidden className="size-3" />
      <time className="font-medium tabular-nums">{time}</time>
      <span className="min-w-0 flex-1 truncate @max-[13rem]:order-last @max-[13rem]:basis-full">{title}</span>
      {seriesNote && <Repeat aria-hidden className="ml-auto size-3" />}
    </button>
  )
}

/** All entries of a day, one below the other. */
export const DayEntries = ({
  entries,
  className,
  ...actions
}: EntryActions & { entries: readonly CalendarEntry[]; className?: string }) =>
  entries.map((entry) => <EntryButton key={keyOf(entry)} entry={entry} className={className} {...actions} />)

/**
 * The mark of today wins over the dimming, so today stands out even in a week shown with a
 * neighbouring month.
 */
const DayNumber = ({ day, isToday }: { day: CalendarDay; isToday: boolean }) => (
  <span
    className={cn(
      'grid size-7 place-items-center rounded-full text-sm tabular-nums',
      isToday
        ? 'bg-primary font-semibold text-primary-foreground'
        : !day.isInMonth && 'text-muted-foreground/90',
    )}
  >
    {day.date.getDate()}
  </span>
)

export interface DayCellProps extends EntryActions {
  day: CalendarDay
  isToday: boolean
  /**
   * When given, a button that fills the cell behind the entries calls it.
   */
  onAdd?: () => void
  /** Given while an entry is dragged. */
  onDrop?: () => void
}

/** A day with its first entries. */
export function DayCell({ day, isToday, onAdd, onDrop, ...actions }: DayCellProps) {
  const t = useTranslation()
  // Moving onto a child of the cell fires dragleave as well, but dragover keeps repeating and sets
  // this again.
  const [isHovered, setIsHovered] = useState(false)
  // Zero or less when all entries fit: two entries give -1, and no popover is shown.
  const hiddenCount = day.entries.length - MAX_SHOWN
  function hover(event: DragEvent) {
    // Without onDrop no entry of the calendar is being dragged, but perhaps a file or some text.
    // Leaving the event alone refuses it.
    if (!onDrop) return
    // Browsers allow a drop only where dragover was cancelled.
    event.preventDefault()
    setIsHovered(true)
  }
  function drop(event: DragEvent) {
    // Keeps the browser from handling the dropped data in its own way, such as opening it.
    event.preventDefault()
    // No dragleave follows a drop, so the highlight has to be taken off here.
    setIsHovered(false)
    onDrop?.()
  }
  // The add button covers the cell, and the entries stay pressable because their wrapper is
  // positioned and comes after it. The popover lists all entries of the day, not just the hidden
  // ones. The highlight also asks for onDrop, so it goes away when the drag ends without a
  // dragleave.
  return (
    // Dragging is a shortcut: the form of an entry moves it with the keyboard.
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-element-interactions
    <div
      role="group"
      aria-label={formatWeekday(day.date)}
      aria-current={isToday ? 'date' : undefined}
      onDragOver={hover}
      onDragLeave={() => setIsHovered(false)}
      onDrop={drop}
      className={cn(
        'group relative flex min-h-24 min-w-0 flex-col gap-1 border-t p-1.5 transition-colors not-nth-[7n]:border-r',
        !day.isInMonth && 'bg-foreground/3',
        isHovered && onDrop && 'bg-primary/15 inset-ring-2 inset-ring-ring',
      )}
    >
      {onAdd && (
        <button
          type="button"
          aria-label={t('Schedule on {date}', { date: formatWeekday(day.date) })}
          onClick={onAdd}
          className="absolute inset-0 flex justify-end p-3 text-muted-foreground opacity-0 -outline-offset-2 outline-ring transition hover:bg-foreground/4 hover:opacity-100 focus-visible:opacity-100 focus-visible:outline-2"
        >
          <Plus aria-hidden className="size-4" />
        </button>
      )}
      <DayNumber day={day} isToday={isToday} />
      <div className={cn('relative flex flex-col gap-1', !day.isInMonth && 'opacity-85')}>
        <DayEntries entries={day.entries.slice(0, MAX_SHOWN)} {...actions} />
        {hiddenCount > 0 && (
          <Popover>
            <PopoverTrigger className="focus-ring rounded-md px-1.5 text-left text-xs font-medium text-muted-foreground hover:text-foreground">
              {t('+{count} more', { count: hiddenCount })}
            </PopoverTrigger>
            <PopoverContent className="flex max-h-80 w-72 flex-col gap-1 overflow-y-auto p-3">
              <p className="mb-1 text-sm font-semibold">{formatWeekday(day.date)}</p>
              <DayEntries entries={day.entries} className="min-h-8" {...actions} />
            </PopoverContent>
          </Popover>
        )}
      </div>
    </div>
  )
}

/** A day on a phone: a dot for each entry, and a press that lists them below the month. */
export function CompactDay({
  day,
  isToday,
  isChosen,
  onChoose,
}: {
  day: CalendarDay
  isToday: boolean
  isChosen: boolean
  onChoose: () => void
}) {
  // The dots say nothing to a screen reader, so the label names the day and the titles of all its
  // entries, also those beyond the third dot.
  return (
    <button
      type="button"
      aria-label={[
        formatWeekday(day.date),
        ...day.entries.map(({ session }) => scheduledSessionTitle(session)),
      ].join(', ')}
      aria-current={isToday ? 'date' : undefined}
      aria-pressed={isChosen}
      onClick={onChoose}
      className={cn(
        'focus-ring m-0.5 flex h-12 flex-col items-center gap-1 rounded-xl pt-1',
        isChosen && 'bg-foreground/8',
      )}
    >
      <DayNumber day={day} isToday={isToday} />
      <span className="flex gap-0.5">
        {day.entries.slice(0, MAX_SHOWN).map((entry) => (
          <span
            key={keyOf(entry)}
            className="size-1.5 rounded-full"
            style={{ background: kindOf(entry).color }}
          />
        ))}
      </span>
    </button>
  )
}
