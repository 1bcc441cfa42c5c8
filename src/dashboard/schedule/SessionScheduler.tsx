/*
 * Draws a host's sessions as tabbed lists with a calendar, or, for the view 'create', as a choice
 * of session types above the calendar. `SessionScheduler` reads the sessions and makes one
 * `scheduler` object, which the lists, the calendar and the dialogs share, so a press in a row can
 * open a dialog that is drawn elsewhere. Links take the same way: `useLinkedDialog` waits for the
 * read, calls the scheduler and clears its parameters from the address. `listOf` alone decides
 * where a session belongs, and both the tab counts and the lists rely on it through `sessionsOf`.
 */
import { CalendarDays, CalendarPlus, Plus } from 'lucide-react'
import { useDeferredValue, useEffect, useEffectEvent, useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { Skeleton } from '@/components/ui/Skeleton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@/components/ui/Tabs'
import type { Room } from '@/dashboard/rooms/room'
import { WebinarStartLinksPanel } from '@/dashboard/sessions/card/WebinarStartLinksPanel'
import { markLiveSeriesOccurrences } from '@/dashboard/sessions/series/markLiveSeriesOccurrences'
import {
  getScheduledSessionId,
  scheduledSessionStatus,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { useOpenStartLink } from '@/dashboard/sessions/start/useOpenStartLink'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { upcomingWebinarStarts } from '@/dashboard/sessions/webinarStarts'
import { text, useTranslation } from '@/lib/language/translate'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { isPastScheduledEnd } from '@/public/model/event-state/eventQuestions'
import { compareScheduledSessions } from './actions/scheduleRules'
import { ScheduleCalendar } from './calendar/ScheduleCalendar'
import { SessionTypeChooser } from './dialog/SessionTypeChooser'
import { SchedulerDialogs } from './SchedulerDialogs'
import { kindOfType } from './sessionKinds'
import { SessionList } from './SessionList'
import { type Scheduler, useScheduler } from './useScheduler'

interface List {
  label: string
  /** Title and message of the list without sessions. */
  empty: readonly [string, string]
}

/**
 * The keys serve as tab values and as `ListName`. `satisfies` checks the shape but keeps the
 * literal keys, so that type stays a union of three names instead of `string`. The words go
 * through `t` only when they are drawn.
 */
const LISTS = {
  upcoming: {
    label: text('Upcoming'),
    empty: [
      text('Nothing is scheduled yet'),
      text('Plan a meeting, a webinar or a live stream, and it appears here.'),
    ],
  },
  drafts: {
    label: text('Drafts'),
    empty: [text('No drafts'), text('A webinar that you save as a draft waits here until you publish it.')],
  },
  past: {
    label: text('Past'),
    empty: [text('No past sessions'), text('Sessions that have ended or were cancelled appear here.')],
  },
} satisfies Record<string, List>

type ListName = keyof typeof LISTS

/**
 * A single shared array keeps the same identity on every render without data. `SessionScheduler`
 * also compares against it to tell "nothing was ever loaded" from a loaded list that is empty.
 */
const NO_SESSIONS: readonly SessionRecord[] = []
/**
 * With 120 sessions a list offers 50, then 100, then all 120; at that point the limit is 150 and
 * the "Show more" button goes.
 */
const PAGE_SIZE = 50
/** A list that opens draws this many rows at once. The others follow right after. */
const FIRST_ROWS = 4
/**
 * These are removed from the address once handled; other parameters stay. `section` opens nothing
 * by itself.
 */
const LINK_PARAMETERS = ['manage', 'section', 'edit', 'type']

export interface SessionSchedulerProps {
  rooms: readonly Room[]
  /** "create" begins with the choice of what to schedule. */
  view?: 'create' | 'upcoming'
  /**
   * If given, rooms that it turns down are withheld from the lists, the calendar and the dialogs
   * alike.
   */
  canAccessSessionRoom?: (room: Room) => boolean
  /** A webinar may get a room of its own. */
  canCreatePersonalWebinar?: boolean
  onCreated?: () => void
}

/** Opens, once, the dialog that a link asks for: `manage` (with `section`) or `edit` with an id, or `type` for a new session. */
function useLinkedDialog(scheduler: Scheduler, sessions: readonly SessionRecord[], isReady: boolean) {
  const [query, setQuery] = useSearchParams()
  // False as long as a read is running, so an id is looked up in the fresh sessions and not in
  // older cached ones.
  const isAsked = isReady && LINK_PARAMETERS.some((name) => query.has(name))
  // An effect event sees the latest sessions, query and scheduler, so the effect below can depend
  // on `isAsked` alone and doesn't run again whenever one of them changes.
  const open = useEffectEvent(() => {
    const find = (name: string) =>
      sessions.find((session) => getScheduledSessionId(session) === query.get(name))
    const [managed, edited, type] = [find('manage'), find('edit'), query.get('type')]
    // The first match wins: `manage`, then `edit`, then `type`. An id that is not among the
    // sessions opens nothing, yet its parameters are still cleared.
    if (managed) scheduler.manage(managed, query.get('section') ?? undefined)
    else if (edited) scheduler.edit(edited)
    else if (type) scheduler.create(kindOfType(type))
    // Clearing the parameters makes `isAsked` false, so a later link can open a dialog again.
    // Replacing the history entry keeps the Back button from returning to the link and reopening
    // this one.
    setQuery(
      [...query].filter(([name]) => !LINK_PARAMETERS.includes(name)),
      { replace: true },
    )
  })
  useEffect(() => {
    if (isAsked) open()
  }, [isAsked])
}

interface ContentProps {
  sessions: readonly SessionRecord[]
  rooms: readonly Room[]
  scheduler: Scheduler
}

/** The list that a session belongs to. One that nobody started is past once its time is over. */
function listOf(session: SessionRecord): ListName {
  const status = scheduledSessionStatus(session)
  if (status === 'draft') return 'drafts'
  // A 30-minute session that was planned for 10:00 and is still 'scheduled' at 10:31 was missed. A
  // series is exempt, because its start may lie long ago while further dates follow.
  const wasMissed = status === 'scheduled' && !session.recurringEvent && isPastScheduledEnd(session)
  const isOver = wasMissed || status === 'completed' || status === 'cancelled'
  // Whatever is neither a draft nor over lands here as upcoming, running sessions included.
  return isOver ? 'past' : 'upcoming'
}

function sessionsOf(name: ListName, sessions: readonly SessionRecord[]): SessionRecord[] {
  // `filter` and `toSorted` make new arrays, so the sessions shared with the other tabs keep their
  // order.
  const sorted = sessions.filter((session) => listOf(session) === name).toSorted(compareScheduledSessions)
  // Reversed, the latest start leads. A session without a start, which the comparison puts last,
  // therefore comes first among the past ones.
  return name === 'past' ? sorted.toReversed() : sorted
}

function ListTab({ name, sessions, rooms, scheduler }: ContentProps & { name: ListName }) {
  const t = useTranslation()
  const [shownCount, setShownCount] = useState(PAGE_SIZE)
  // The first render uses 4 and a deferred one follows with 50. After "Show more" the rows already
  // drawn likewise stay until the longer list is ready.
  const drawnCount = useDeferredValue(shownCount, FIRST_ROWS)
  // A new clock value makes the marks and the list be worked out again, so a session can change
  // its place without another read.
  const now = useMinuteBoundaryClock()
  // Needs all sessions together: another one may be running in the room of a series.
  const marked = markLiveSeriesOccurrences(sessions, (session) => findSessionRoom(session, rooms), now)
  const listed = sessionsOf(name, marked)
  const [title = '', message = ''] = LISTS[name].empty
  // The button's words depend on all sessions, not on this list: a host who has only past ones
  // reads "Schedule a session", not "Schedule your first session".
  if (listed.length === 0) {
    return (
      <EmptyState
        icon={CalendarPlus}
        title={t(title)}
        message={t(message)}
        className="rounded-xl border border-dashed"
      >
        {name === 'upcoming' && (
          <Button variant="outline" onClick={() => scheduler.choose()}>
            {sessions.length > 0 ? t('Schedule a session') : t('Schedule your first session')}
          </Button>
        )}
      </EmptyState>
    )
  }
  return (
    <div className="flex flex-col gap-4">
      <SessionList sessions={listed.slice(0, drawnCount)} rooms={rooms} scheduler={scheduler} />
      {listed.length > shownCount && (
        <Button
          variant="outline"
          className="self-center"
          onClick={() => setShownCount(shownCount + PAGE_SIZE)}
        >
          {t('Show more')}
        </Button>
      )}
    </div>
  )
}

/** The calendar has no start buttons, so those of the webinars stand below it. */
function Calendar({ sessions, rooms, scheduler, isPending }: ContentProps & { isPending: boolean }) {
  // The calendar gets `scheduler.choose` directly, as its handler for a selected date. The plain
  // buttons wrap the call in an arrow function, so that their click event isn't passed on as a
  // date.
  const openStartLink = useOpenStartLink()
  const webinars = upcomingWebinarStarts(sessions, rooms)
  return (
    <div className="flex flex-col gap-6">
      <ScheduleCalendar
        isPending={isPending}
        meetings={sessions}
        onSelectDate={scheduler.choose}
        onEditMeeting={scheduler.edit}
        onDragDrop={scheduler.move}
      />
      {webinars.length > 0 && <WebinarStartLinksPanel webinars={webinars} onStart={openStartLink} />}
    </div>
  )
}

function ScheduleTabs({ isPending, ...content }: ContentProps & { isPending: boolean }) {
  const t = useTranslation()
  // A count of 0 becomes an empty string, which leaves the span empty, and `empty:hidden` then
  // removes it. For the same reason no number shows before the sessions have loaded.
  const listTab = (name: ListName) => (
    <TabsTrigger value={name}>
      {t(LISTS[name].label)}
      <span className="text-xs text-muted-foreground tabular-nums empty:hidden max-sm:hidden">
        {sessionsOf(name, content.sessions).length || ''}
      </span>
    </TabsTrigger>
  )
  // The tabs keep their own state and start with the upcoming list. The calendar's panel is
  // written out, since it is no entry of `LISTS`; the other panels come from its keys.
  return (
    <Tabs defaultValue="upcoming">
      <div className="flex items-center justify-between gap-3 max-sm:flex-col-reverse max-sm:items-stretch">
        <TabsList className="max-sm:justify-between">
          {listTab('upcoming')}
          <TabsTrigger value="calendar">
            <CalendarDays aria-hidden className="max-sm:hidden" />
            {t('Calendar')}
          </TabsTrigger>
          {listTab('drafts')}
          {listTab('past')}
        </TabsList>
        <Button data-scheduler-trigger onClick={() => content.scheduler.choose()}>
          <Plus aria-hidden />
          {t('Schedule a session')}
        </Button>
      </div>
      <TabsContent value="calendar">
        <Calendar {...content} isPending={isPending} />
      </TabsContent>
      {(Object.keys(LISTS) as ListName[]).map((name) => (
        <TabsContent key={name} value={name}>
          {isPending ? (
            [1, 2, 3].map((row) => <Skeleton key={row} className="mb-2 h-18 rounded-xl" />)
          ) : (
            <ListTab name={name} {...content} />
          )}
        </TabsContent>
      ))}
    </Tabs>
  )
}

/** The host's schedule: its lists, its calendar, and the dialogs that make and change sessions. */
export function SessionScheduler({
  rooms,
  view,
  canAccessSessionRoom,
  canCreatePersonalWebinar = true,
  onCreated,
}: SessionSchedulerProps) {
  const t = useTranslation()
  const { data: sessions = NO_SESSIONS, isPending, isError, isFetching, refetch } = useHostScheduledSessions()
  const scheduler = useScheduler(sessions, onCreated)
  const content = {
    sessions,
    scheduler,
    rooms: canAccessSessionRoom ? rooms.filter(canAccessSessionRoom) : rooms,
  }
  useLinkedDialog(scheduler, sessions, !isFetching)
  // After a failed first read the placeholders stay below the error, so the page doesn't claim
  // that nothing is scheduled. If only a later read fails, the sessions loaded before remain on
  // view.
  const isUnknown = isPending || (isError && sessions === NO_SESSIONS)
  return (
    <div className="flex flex-col gap-6">
      {isError && (
        <ReadFailure message={t('Could not load your schedule.')} onRetry={refetch} isRetrying={isFetching} />
      )}
      {view === 'create' ? (
        <>
          <section className="flex flex-col gap-4">
            <h2 className="text-xl font-semibold tracking-tight">{t('What would you like to schedule?')}</h2>
            <SessionTypeChooser onCreate={scheduler.create} />
          </section>
          <Calendar {...content} isPending={isUnknown} />
        </>
      ) : (
        <ScheduleTabs {...content} isPending={isUnknown} />
      )}
      <SchedulerDialogs {...content} canCreatePersonalWebinar={canCreatePersonalWebinar} />
    </div>
  )
}
