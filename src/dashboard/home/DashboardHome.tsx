/*
 * Gathers the records, the clock and the viewer's rights once, in one hook, and hands that single
 * result to the hero, the figures and the agenda. The loaded sessions are first marked against the
 * rooms, and the next sessions, the live cards and the day counts all start from that marked list.
 * Whether sessions are known is carried beside the list, so that each panel can tell a list still
 * missing from an empty one. Read-only mode is also decided once, and it takes away the functions
 * that open links and tabs.
 */
import { CalendarDays, CalendarPlus, Clock, DoorOpen, Film, Zap } from 'lucide-react'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { Button } from '@/components/ui/Button'
import { Card, CardTitle } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { Skeleton } from '@/components/ui/Skeleton'
import { ListTrouble } from '@/dashboard/rooms/ListTrouble'
import type { Room } from '@/dashboard/rooms/room'
import { isListedRoom } from '@/dashboard/rooms/unifiedRooms'
import { markLiveSeriesOccurrences } from '@/dashboard/sessions/series/markLiveSeriesOccurrences'
import {
  getScheduledSessionId,
  parseSessionDate,
  scheduledSessionStart,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { useOpenStartLink } from '@/dashboard/sessions/start/useOpenStartLink'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import type { User } from '@/lib/session/user'
import { formatWeekday } from '@/lib/time/formats'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { greetingName } from './greeting'
import { Headline } from './Headline'
import { countToday, liveEntries, perDaySeries, upNextSessions } from './homeLists'
import { LeadsPanel, QuickActions, StatTile } from './HomePanels'
import { LiveSessionCard, NextUp, UpcomingSessionRow, type HomeFacts } from './HomeSessions'
import { PersonalMeetingRoomCard } from './PersonalMeetingRoomCard'
import { useHomeRecords, type HomeViewData } from './useHomeRecords'
import './home.css'

/**
 * Limits the agenda's rows only. If nine sessions come next, the agenda draws six of them and the
 * tile shows "8+".
 */
const MAX_ROWS = 6
/** The tile counts what comes next, not the whole schedule. */
const MAX_UPCOMING = 8
/**
 * Stands in for both access checks, so a caller that passes none is granted every tab and session
 * room.
 */
const always = () => true

export interface DashboardHomeProps {
  currentUser: User | null
  /**
   * Read here only for the greeting: its owner name is tried after the user's own names but before
   * the user's email.
   */
  account?: object | null
  /** Rooms and studio rooms as one list; missing until it is known. */
  rooms?: readonly Room[]
  /**
   * Without it the agenda has no buttons and the quick actions are not drawn.
   */
  onNavigate?: (tab: string) => void
  /**
   * Without it the hero still invites the user to start, but shows no button.
   */
  onLaunch?: () => void
  /**
   * The answer goes into the start links of a session, where it counts together with the viewer
   * and the session's status.
   */
  canAccessSessionRoom?: (session: SessionRecord) => boolean
  /**
   * Asked about the schedule, recordings and leads, and about the tab behind each quick action.
   */
  canAccessTab?: (tab: string) => boolean
  showPersonalRoomLink?: boolean
  hasDefaultKit?: boolean
  /** With these records the page loads nothing itself, and its buttons open nothing. */
  viewData?: HomeViewData
}

/**
 * The empty default for `rooms` serves the lookups in here. The component reads `rooms` from its
 * own props instead, since a missing list must not be counted as zero rooms.
 */
function useHome({
  currentUser: user,
  rooms = [],
  viewData,
  canAccessSessionRoom = always,
  canAccessTab = always,
  onNavigate,
  hasDefaultKit,
}: DashboardHomeProps) {
  // One instant serves the marking, the lists and the labels, so they can't disagree about what is
  // past or next within a render.
  const now = useMinuteBoundaryClock()
  const openLink = useOpenStartLink()
  // The hook has to stay on the left of `||`. On the right it would be skipped whenever the left
  // side is true, and hooks must run in the same order on every render.
  const isReadOnly = useIsReadOnly() || viewData !== undefined
  const records = useHomeRecords(viewData)
  // The result is used as an array even while the records have no sessions yet, so its length says
  // nothing about whether they have loaded.
  const sessions = markLiveSeriesOccurrences(
    records.sessions,
    (session) => findSessionRoom(session, rooms),
    now,
  )
  const canOpenSchedule = !isReadOnly && canAccessTab('schedule')
  // Leaving out `openLink` is the signal for read-only: the cards disable their buttons, and the
  // checklist is told that this is an account view.
  const facts: HomeFacts = {
    now,
    user,
    rooms,
    canAccessSessionRoom,
    canOpenSchedule,
    hasDefaultKit,
    openLink: isReadOnly ? undefined : openLink,
  }
  // The records are spread first so that the marked sessions replace the raw ones. Spread last,
  // they would bring back the unmarked and possibly missing list. `hasSessions` therefore looks at
  // the raw records.
  return {
    ...records,
    facts,
    sessions,
    isReadOnly,
    hasSessions: records.sessions !== undefined,
    upNext: upNextSessions(sessions, now),
    openTab: canOpenSchedule ? onNavigate : undefined,
  }
}

/**
 * Follows whatever the hook returns, so a field added there reaches the panels without a second
 * declaration.
 */
type Home = ReturnType<typeof useHome>

function Hero({ home, name, onLaunch }: { home: Home; name: string; onLaunch?: () => void }) {
  const t = useRoomTranslation()
  // Undefined when nothing comes next, which the branches below rely on.
  const [next] = home.upNext
  // The box shows the next session if there is one, and a skeleton while sessions are unknown and
  // no retry is offered. Otherwise it shows the invitation, also after a failed load: with
  // `hasSessions` false and `retrySessions` set, the user can still start at once.
  return (
    <section className="home-hero grid grid-cols-1 items-center gap-6 rounded-2xl border p-5 @3xl:grid-cols-[1fr_23rem] @3xl:gap-12 @3xl:p-8">
      <div className="min-w-0">
        <p className="mb-3 text-sm text-muted-foreground">{formatWeekday(home.facts.now)}</p>
        <Headline name={name} />
      </div>
      <div className="flex min-h-48 flex-col justify-between gap-4 rounded-xl border bg-background/60 p-4">
        {next && <NextUp session={next} facts={home.facts} />}
        {!home.hasSessions && !home.retrySessions && <Skeleton className="flex-1" />}
        {!next && (home.hasSessions || home.retrySessions) && (
          <>
            <p className="text-xs font-medium text-muted-foreground">{t('Up next')}</p>
            <p className="text-xl font-semibold text-balance">
              {t('Start a session whenever you are ready.')}
            </p>
            {onLaunch && !home.isReadOnly && (
              <Button onClick={onLaunch}>
                <Zap aria-hidden />
                {t('Start now')}
              </Button>
            )}
          </>
        )}
      </div>
    </section>
  )
}

interface FiguresProps {
  home: Home
  /**
   * Undefined shows a dash, while 0 is shown as a figure.
   */
  roomCount?: number
  /** False if the user may not open recordings: a zero would say that there are none. */
  hasRecordings: boolean
}

function Figures({ home, roomCount, hasRecordings }: FiguresProps) {
  const t = useRoomTranslation()
  const { sessions, recordings, hasSessions, facts } = home
  // `created_date` is used only when `createdAt` is null or undefined. While the recordings are
  // missing this stays undefined, and the sparkline gets an empty list instead.
  const recorded = recordings?.map((recording) =>
    parseSessionDate(recording.createdAt ?? recording.created_date),
  )
  // The column count has to match the tiles: four with recordings, three without. Both session
  // figures wait for `hasSessions`, because counting the list too early would claim a zero.
  return (
    <div className={cn('grid grid-cols-2 gap-3', hasRecordings ? '@3xl:grid-cols-4' : '@3xl:grid-cols-3')}>
      <StatTile
        icon={CalendarDays}
        label={t('Today')}
        value={hasSessions ? countToday(sessions, facts.now) : undefined}
        spark={perDaySeries(sessions.map(scheduledSessionStart), facts.now)}
      />
      <StatTile
        icon={Clock}
        label={t('Upcoming')}
        value={hasSessions ? home.upNext.length : undefined}
        most={MAX_UPCOMING}
      />
      <StatTile icon={DoorOpen} label={t('Total rooms')} value={roomCount} />
      {hasRecordings && (
        <StatTile
          icon={Film}
          label={t('Recordings')}
          value={recordings?.length}
          spark={perDaySeries(recorded ?? [], facts.now)}
        />
      )}
    </div>
  )
}

/**
 * The parts are decided separately, so a retry message can stand above rows that are still known.
 * The skeleton needs both a missing list and no retry, and the empty state needs a list that is
 * known to be empty.
 */
function Agenda({ home: { upNext, hasSessions, retrySessions, facts, openTab } }: { home: Home }) {
  const t = useRoomTranslation()
  return (
    <Card>
      <div className="flex h-14 items-center justify-between border-b pr-2 pl-4">
        <CardTitle>{t('Next sessions')}</CardTitle>
        {openTab && (
          <Button variant="ghost" size="sm" onClick={() => openTab('schedule')}>
            {t('View all')}
          </Button>
        )}
      </div>
      {retrySessions && (
        <div className="p-4">
          <ListTrouble message={t('Could not load your schedule.')} onRetry={retrySessions} />
        </div>
      )}
      {!hasSessions && !retrySessions && <Skeleton className="m-4 h-56" />}
      {hasSessions && upNext.length === 0 && (
        <EmptyState
          icon={CalendarPlus}
          title={t('Nothing is scheduled yet')}
          message={
            openTab
              ? t('Plan a meeting, a webinar or a live stream, and it appears here.')
              : t('Sessions that are planned for you appear here.')
          }
        >
          {openTab && (
            <Button variant="outline" onClick={() => openTab('new-session')}>
              {t('Schedule a session')}
            </Button>
          )}
        </EmptyState>
      )}
      <ul className="divide-y">
        {upNext.slice(0, MAX_ROWS).map((session) => (
          <UpcomingSessionRow key={getScheduledSessionId(session)} session={session} facts={facts} />
        ))}
      </ul>
    </Card>
  )
}

/** The first screen of a workspace: what runs, what comes next, and the ways to start. */
export function DashboardHome(props: DashboardHomeProps) {
  // `rooms` gets no default here: a missing list gives the rooms tile undefined, and a known empty
  // list gives it 0.
  const { currentUser, rooms, onNavigate, canAccessTab = always, showPersonalRoomLink = true } = props
  const t = useRoomTranslation()
  const home = useHome(props)
  // Takes the rooms as well as the marked sessions, since a running room can have a card too.
  const live = liveEntries(home.sessions, home.facts.rooms)
  // The personal room card is left out in read-only mode because its buttons can create a room.
  // The leads panel stays, as it only displays.
  return (
    <div className="@container mx-auto flex max-w-page flex-col gap-4">
      <Hero home={home} name={greetingName(currentUser, props.account)} onLaunch={props.onLaunch} />
      {live.length > 0 && (
        <section
          aria-label={t('Live now')}
          className="grid grid-cols-[repeat(auto-fit,minmax(min(20rem,100%),1fr))] gap-3"
        >
          {live.map((entry) => (
            <LiveSessionCard key={getScheduledSessionId(entry)} session={entry} facts={home.facts} />
          ))}
        </section>
      )}
      <Figures
        home={home}
        roomCount={rooms?.filter(isListedRoom).length}
        hasRecordings={canAccessTab('recordings')}
      />
      <div className="grid grid-cols-1 gap-4 @4xl:grid-cols-[minmax(0,1fr)_25rem]">
        <Agenda home={home} />
        <div className="flex flex-col gap-4">
          {showPersonalRoomLink && !home.isReadOnly && <PersonalMeetingRoomCard currentUser={currentUser} />}
          {canAccessTab('leads') && <LeadsPanel leads={home.leads} />}
        </div>
      </div>
      {onNavigate && !home.isReadOnly && <QuickActions canAccessTab={canAccessTab} onNavigate={onNavigate} />}
    </div>
  )
}
