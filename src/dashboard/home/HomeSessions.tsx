/*
 * Shows one session in three shapes: the large card of the next session, the card of a running one
 * and a row of the agenda. All three pass the session and the shared facts through one function,
 * which works out the start links, the label, the note on a blocked start and the button's props.
 * Each shape then decides which of these it shows. No state is kept here, so a new clock value or
 * room list simply leads to a new description.
 */
import { Check, CircleDashed, Play } from 'lucide-react'
import { useId } from 'react'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import type { Room } from '@/dashboard/rooms/room'
import { SessionTypeTile } from '@/dashboard/sessions/card/SessionTypeTile'
import { StartNote } from '@/dashboard/sessions/card/StartNote'
import * as read from '@/dashboard/sessions/sessionRecord'
import { hasSessionManagementRole, hasSessionStartRole } from '@/dashboard/sessions/sessionRoles'
import { sessionStartTimeLabel, sessionTimeLabel } from '@/dashboard/sessions/sessionStartTimeLabel'
import { themeOfSessionType } from '@/dashboard/sessions/sessionTypeThemes'
import { startActionLabel, startBlockNotice } from '@/dashboard/sessions/start/sessionStartAccess'
import { sessionStartLinks } from '@/dashboard/sessions/start/sessionStartLinks'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import type { User } from '@/lib/session/user'
import { formatShortDay, formatTimeOfDay } from '@/lib/time/formats'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import { checklistOf, isLive, nextUpLabel } from './homeLists'

/**
 * Bar heights in percent. They are also the React keys of the bars, so no value may occur twice.
 */
const LIVE_BARS = [42, 72, 54, 84, 48, 66, 92, 58, 76, 46, 68, 88, 52, 74, 60, 90, 50, 70, 56, 82]

/** What the cards of all sessions need to know. */
export interface HomeFacts {
  /**
   * The cards measure their labels and start links against this instant and do not read a clock of
   * their own.
   */
  now: Date
  user: User | null
  rooms: readonly Room[]
  canAccessSessionRoom: (session: read.SessionRecord) => boolean
  /**
   * Already false in read-only mode, so notices there are not told that the viewer can reach the
   * schedule.
   */
  canOpenSchedule: boolean
  /** Whether sessions without a brand kit of their own start in the workspace's. */
  hasDefaultKit?: boolean
  /** Missing in the staff's account view, which opens nothing. */
  openLink?: (link: string) => void
}

interface SessionProps {
  session: read.SessionRecord
  facts: HomeFacts
}

/**
 * A missing date comes back as null, which React draws as nothing.
 */
const whenOf = (date: Date | null) => date && `${formatShortDay(date)} · ${formatTimeOfDay(date)}`

/**
 * Not a hook, so it takes no part in hook order and returns untranslated labels for the components
 * to translate.
 */
function describeSession({ session, facts }: SessionProps) {
  const { now, user, rooms, openLink } = facts
  const type = read.scheduledSessionType(session)
  // Everything about starting hangs on this one result: its reason feeds the notice, its flags
  // decide on the buttons, and its two addresses serve opening and sharing.
  const links = sessionStartLinks(session, rooms, now, {
    viewer: user,
    status: read.scheduledSessionStatus(session),
    roomAllowed: facts.canAccessSessionRoom(session),
  })
  // The second argument is true only if the viewer can open the schedule and also has a managing
  // role in this session. Either one alone is not enough.
  const notice = startBlockNotice(
    links.reason,
    facts.canOpenSchedule && hasSessionManagementRole(session, user),
  )
  // `opens` is meant to be spread onto a button, so that the disabled state and the click handler
  // stay together. The button is disabled if the view opens nothing or if the links do not allow
  // opening. `note` stays empty when there is no notice.
  return {
    type,
    links,
    title: read.scheduledSessionTitle(session),
    host: read.invitingHostOf(session),
    start: read.scheduledSessionStart(session),
    note: notice && <StartNote className="w-full" notice={notice} reason={links.reason} />,
    action: startActionLabel(links, {
      isLive: isLive(session),
      isWebinar: type === 'webinar',
      isLiveStream: isLiveStreamType(type),
    }),
    opens: { disabled: !openLink || !links.canOpen, onClick: () => openLink?.(links.startUrl) },
  }
}

/** The session that runs or comes next, with all that starting it takes. */
export function NextUp(props: SessionProps) {
  const { session, facts } = props
  const t = useRoomTranslation()
  const { type, links, title, host, start, note, action, opens } = describeSession(props)
  // Only viewers with a starting role get the checklist. For others it is empty, and the list
  // element then hides itself through its `empty:hidden` class.
  const checklist = hasSessionStartRole(session, facts.user)
    ? checklistOf(session, facts.rooms, {
        hasStartLink: links.hasStartLink,
        isAccountView: facts.openLink === undefined,
        hasDefaultKit: facts.hasDefaultKit,
      })
    : []
  // The main button depends on `canOpen` alone, so a read-only view still draws it, but disabled.
  // The copy button also needs `openLink`, so it disappears there. It copies the share address and
  // not the start address that the main button opens.
  return (
    <>
      <div className="flex items-center justify-between gap-2 text-xs text-muted-foreground">
        <Badge variant={isLive(session) ? 'success' : 'secondary'}>
          {t(nextUpLabel(session, facts.now))}
        </Badge>
        {sessionTimeLabel(session, facts.now, t)}
      </div>
      <div className="flex gap-3">
        <SessionTypeTile type={type} className="size-11" />
        <div className="min-w-0">
          <h3 className="line-clamp-2 text-base font-semibold wrap-anywhere">{title}</h3>
          <p className="text-sm text-muted-foreground">{whenOf(start)}</p>
          {host && <p className="text-sm wrap-anywhere">{t('Hosted by {name}', { name: host })}</p>}
        </div>
      </div>
      <ul className="flex flex-wrap gap-x-3 gap-y-1 text-xs empty:hidden">
        {checklist.map(({ label, ok }) => (
          <li key={label} className={cn('flex items-center gap-1', !ok && 'text-muted-foreground')}>
            {ok ? (
              <Check aria-label={t('Ready')} className="size-3.5 text-success" />
            ) : (
              <CircleDashed aria-label={t('Not set')} className="size-3.5" />
            )}
            {t(label)}
          </li>
        ))}
      </ul>
      {note}
      {links.canOpen && (
        <div className="flex flex-wrap gap-2">
          <Button className="flex-1" {...opens}>
            <Play aria-hidden />
            {t(action)}
          </Button>
          {links.canCopy && facts.openLink && (
            <CopyButton
              className="max-sm:grow"
              value={toPublicAppUrl(links.shareUrl)}
              label={t('Copy link')}
            />
          )}
        </div>
      )}
    </>
  )
}

/** A session or room that is running; a press joins it. */
export function LiveSessionCard(props: SessionProps) {
  const t = useRoomTranslation()
  const { type, title, host, start, opens } = describeSession(props)
  // The recorded live time comes first and the planned start second. A session planned for 10:00
  // that went live at 10:07 says 10:07, and with neither time the card just says "Live".
  const since = read.liveSinceOf(props.session) ?? start
  // The whole card is one button, so its content is built from spans, as a button may not hold
  // block elements. The bars are hidden from screen readers. Their durations repeat as 1, 1.3 and
  // 1.6 seconds, and each starts 80 ms after the one before, so the last of the twenty waits 1520
  // ms.
  return (
    <button
      type="button"
      {...opens}
      className="focus-ring flex min-w-0 items-center gap-3 rounded-xl border border-success/30 bg-success/6 p-4 text-left transition-colors enabled:hover:bg-success/12"
    >
      <SessionTypeTile type={type} />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{title}</span>
        <span className="text-xs text-success">
          {[
            since ? t('Started {time}', { time: formatTimeOfDay(since) }) : t('Live'),
            host && t('Hosted by {name}', { name: host }),
          ]
            .filter(Boolean)
            .join(' · ')}
        </span>
      </span>
      <span aria-hidden className="home-bars flex h-7 w-24 items-center gap-0.5">
        {LIVE_BARS.map((height, index) => (
          <span
            key={height}
            style={{
              height: `${height}%`,
              animationDuration: `${1 + 0.3 * (index % 3)}s`,
              animationDelay: `${index * 80}ms`,
            }}
          />
        ))}
      </span>
    </button>
  )
}

/** One of the next sessions. */
export function UpcomingSessionRow(props: SessionProps) {
  const t = useRoomTranslation()
  const { type, links, title, host, start, note, action, opens } = describeSession(props)
  // A running session keeps its row and its badge but loses the countdown label and the button.
  const isRunning = isLive(props.session)
  // Ties the button to the title, so that a screen reader can tell apart several buttons that all
  // say "Start". The id has to be unique per row, as many rows are on the page together.
  const titleId = useId()
  // The button says "Start" when the viewer can start the session, and otherwise takes the label
  // worked out for the links. On small screens the badge is hidden unless the session is running,
  // and the note takes a full line of its own.
  return (
    <li className="flex flex-wrap items-center gap-3 px-4 py-3">
      <SessionTypeTile type={type} />
      <div className="min-w-0 flex-1 basis-40">
        <p id={titleId} title={title} className="line-clamp-3 font-medium wrap-anywhere">
          {title}
        </p>
        <p className="text-xs wrap-anywhere text-muted-foreground">
          {[t(themeOfSessionType(type).label), host && t('Hosted by {name}', { name: host })]
            .filter(Boolean)
            .join(' · ')}
        </p>
      </div>
      <div className="tabular-nums max-sm:flex-1 max-sm:basis-40 max-sm:pl-12 sm:text-right">
        <p>{whenOf(start)}</p>
        {!isRunning && (
          <p className="text-xs text-muted-foreground">
            {sessionStartTimeLabel(start, props.facts.now, { t })}
          </p>
        )}
      </div>
      <Badge
        variant={isRunning ? 'success' : 'outline'}
        className={cn('text-[10px] uppercase', !isRunning && 'max-sm:hidden')}
      >
        {isRunning ? t('live') : t('scheduled')}
      </Badge>
      {links.canOpen && !isRunning && (
        <Button variant="outline" size="sm" aria-describedby={titleId} {...opens}>
          {links.canStart ? t('Start') : t(action)}
        </Button>
      )}
      {note}
    </li>
  )
}
