/*
 * Draws one scheduled session as a card with its type, title, badges, facts, notices and a row of
 * actions. The card reads the clock, the read-only state and the registration figures once and
 * hands them down, so that its parts agree with one another. Type, status and access decide which
 * actions appear, and several of them also vanish when the list passes no handler. Presses go back
 * to the list through those handlers.
 */
import { BarChart3, ChevronRight, Play, Repeat, Settings2, Users, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { firstText } from '@protocol/fields'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { useIsReadOnly } from '@/components/read-only/ReadOnlyScope'
import { Badge } from '@/components/ui/Badge'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import {
  describeNeedApproval,
  LOWER_BOUND_HINT,
  type Count,
} from '@/dashboard/registrants/model/registrationCounts'
import type { Room } from '@/dashboard/rooms/room'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { isPastScheduledEnd } from '@/public/model/event-state/eventQuestions'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import * as read from '../sessionRecord'
import { findSessionRoom } from '../sessionRooms'
import { sessionStartTimeLabel } from '../sessionStartTimeLabel'
import { themeOfSessionType } from '../sessionTypeThemes'
import { startActionLabel, type StartAccess, type StartNotice } from '../start/sessionStartAccess'
import { CalendarDelivery } from './CalendarDelivery'
import { useSessionCounts } from './sessionCounts'
import { SessionFacts } from './SessionFacts'
import { SessionStatusBadge } from './SessionStatusBadge'
import { SessionTypeTile } from './SessionTypeTile'
import { StartNote } from './StartNote'

/**
 * Milliseconds between the entrances of neighbouring cards: index 4 starts after 120 ms.
 */
const ENTRANCE_STEP_MS = 30
/**
 * Cards from index 12 on all start after 360 ms, so the end of a long list does not keep the user
 * waiting.
 */
const LAST_DELAYED_INDEX = 12

export interface ScheduledEventCardProps {
  session: read.SessionRecord
  rooms?: readonly Room[]
  /** The card's place in its list, which delays its entrance. */
  index?: number
  /**
   * Makes the whole card pressable, and also serves as the Manage action of every type but
   * webinars.
   */
  onOpen?: (session: read.SessionRecord) => void
  onStart?: (startLink: string) => void
  onViewStats?: () => void
  onViewRegistrants?: () => void
  /**
   * Used for webinars only; other types are managed through onOpen.
   */
  onManage?: (session: read.SessionRecord) => void
  readOnly?: boolean
  /** For staff, who neither copy links nor open figures. */
  supportView?: boolean
  /**
   * When left out, it follows the read-only state: whoever may edit may also see the registrants.
   */
  canViewRegistrants?: boolean
  /**
   * Passed on to the start note. The value 'no-room' also lets that note appear on a draft.
   */
  accessReason?: string
  startAccess?: StartAccess
  startNote?: StartNotice
  /** For a live stream, the page that its audience opens. */
  audienceLink?: string
  /** Further buttons of the list's own. A narrow card keeps its upper right corner free for a menu. */
  children?: ReactNode
}

/**
 * The caller's props come after the defaults and so win, which is how the start button of a live
 * session gets its stronger variant.
 */
const Action = ({ icon: Icon, children, ...props }: ButtonProps & { icon: LucideIcon }) => (
  <Button variant="outline" size="sm" {...props}>
    <Icon aria-hidden />
    {children}
  </Button>
)

/**
 * Names the type, the status, whether the session recurs and how many people await approval. The
 * approval badge is left out at 0, and gets a hint when the figure is only a lower bound.
 */
function Badges({ session, needApproval }: { session: read.SessionRecord; needApproval: Count }) {
  const t = useTranslation()
  const { label, soft } = themeOfSessionType(read.scheduledSessionType(session))
  const { value: count, floor } = needApproval
  return (
    <div className="mt-1.5 flex flex-wrap gap-1.5">
      <Badge variant="secondary" style={{ background: soft }}>
        {t(label)}
      </Badge>
      <SessionStatusBadge session={session} />
      {Boolean(session.recurring_rule_id || session.recurringEvent) && (
        <Badge variant="outline">
          <Repeat aria-hidden />
          {t('Recurring')}
        </Badge>
      )}
      {count > 0 && (
        <Badge variant="warning" title={floor ? t(LOWER_BOUND_HINT) : undefined}>
          {describeNeedApproval(t, needApproval)}
        </Badge>
      )}
    </div>
  )
}

/**
 * The card overrides readOnly with its own combined value, so the read-only scope counts here even
 * if the list never set the prop. The registered figure arrives as a bare number, without its
 * lower-bound flag.
 */
function Actions(props: ScheduledEventCardProps & { readOnly: boolean; registered: number }) {
  // The default for canViewRegistrants applies only when the prop is undefined. An explicit true
  // shows the button on a read-only card, and an explicit false hides it from an editor.
  const { session, readOnly, supportView = false, canViewRegistrants = !readOnly, onStart } = props
  const t = useTranslation()
  const [type, status] = [read.scheduledSessionType(session), read.scheduledSessionStatus(session)]
  const isWebinar = type === 'webinar'
  const hasAudience = read.hasRegistrants(session)
  // Drafts get neither Registrants nor Stats, even if their type takes registrations.
  const hasFigures = hasAudience && status !== 'draft'
  // Stays empty while the session cannot be started, which removes the start button below whatever
  // links the record holds.
  const startLink = computeEventPageState(session).can_start
    ? firstText(session, 'start_link', 'meeting_link')
    : ''
  // A webinar shares its registration page in any case. Other types must take registrants and have
  // require_registration set to exactly true; otherwise the button falls back to audienceLink, or
  // disappears without one.
  const isShared = isWebinar || (hasAudience && session.require_registration === true)
  const sharedLink = isShared ? read.scheduledSessionRegistrationUrl(session) : props.audienceLink
  const onManage = isWebinar ? props.onManage : props.onOpen
  // Common to Stats and Recap, so that support staff see either button but cannot press it.
  const stats = { icon: BarChart3, disabled: supportView, onClick: props.onViewStats }
  const kind = { isLive: status === 'live', isWebinar, isLiveStream: isLiveStreamType(type) }
  // People who have already registered keep the list reachable after registration is switched off:
  // with require_registration false and 3 registered, the button stays.
  const hasRegistrants = Boolean(session.require_registration) || props.registered > 0
  // A series with a next start is not over merely because the planned end on its record has
  // passed. The status 'completed' ends it regardless.
  const isOver = status === 'completed' || (!session.series_next_start && isPastScheduledEnd(session))
  // The z-1 reaches direct children only, including the list's own buttons. An extra button
  // wrapped in another element relies on that wrapper to be lifted above the card-wide open
  // button.
  return (
    <div className="flex flex-wrap items-center gap-2 *:z-1">
      {startLink && onStart && (
        <Action icon={Play} variant={kind.isLive ? 'default' : 'outline'} onClick={() => onStart(startLink)}>
          {t(startActionLabel(props.startAccess, kind))}
        </Action>
      )}
      {sharedLink && (
        <CopyButton
          size="icon"
          className="size-8"
          value={sharedLink}
          disabled={supportView}
          label={isShared && !isWebinar ? t('Copy registration link') : t('Copy attendee link')}
        />
      )}
      {hasFigures && hasRegistrants && canViewRegistrants && (
        <Action icon={Users} onClick={props.onViewRegistrants}>
          {t('Registrants')}
        </Action>
      )}
      {hasAudience && !readOnly && onManage && (
        <Action
          icon={Settings2}
          className={cn(isWebinar && 'max-sm:hidden')}
          onClick={() => onManage(session)}
        >
          {t('Manage')}
        </Action>
      )}
      {hasFigures && isOver && (props.onViewStats || supportView) && <Action {...stats}>{t('Stats')}</Action>}
      {isWebinar && readOnly && <Action {...stats}>{t('Recap')}</Action>}
      {props.children}
    </div>
  )
}

/** One scheduled session in a list. It decides what to offer; what a press does is its list's business. */
export function ScheduledEventCard(props: ScheduledEventCardProps) {
  const { session, rooms, index = 0, onOpen, accessReason = '', startNote } = props
  const t = useTranslation()
  const now = useMinuteBoundaryClock()
  // Either source is enough: passing readOnly as false does not lift the restriction of a
  // surrounding scope.
  const readOnly = useIsReadOnly() || props.readOnly === true
  // SessionFacts gets the whole registered figure, as it words a lower bound differently; the
  // actions need just its value.
  const { registered, needApproval } = useSessionCounts(session)
  const [title, start] = [read.scheduledSessionTitle(session), read.scheduledSessionStart(session)]
  const { can_start, is_draft } = computeEventPageState(session)
  // The start note otherwise requires can_start. This exception tells the host of a draft that a
  // room is missing; other drafts that cannot start show no note.
  const isDraftWithoutRoom = is_draft && accessReason === 'no-room'
  // Announces the start only for a session that is still 'scheduled' and strictly in the future.
  // At the very minute of the start, and for drafts or live sessions, the line is gone.
  const isAhead = start !== null && start > now && read.scheduledSessionStatus(session) === 'scheduled'
  return (
    <Card
      className={cn(
        '@container relative transition-colors motion-safe:animate-rise',
        onOpen && 'hover:border-primary/50',
      )}
      style={{ animationDelay: `${Math.min(index, LAST_DELAYED_INDEX) * ENTRANCE_STEP_MS}ms` }}
    >
      <div className="flex flex-col gap-3 p-4 @3xl:flex-row @3xl:items-center">
        <div className="flex min-w-0 flex-1 gap-3">
          <SessionTypeTile type={read.scheduledSessionType(session)} className="size-10" />
          <div className="min-w-0 flex-1">
            <h3 className="line-clamp-2 text-base leading-5 font-semibold wrap-anywhere @max-3xl:pr-8">
              {title}
            </h3>
            {/* Covers the card; the actions lie above it, so that no button stands inside another. */}
            {onOpen && (
              <button
                type="button"
                aria-label={title}
                className="focus-ring absolute inset-0 rounded-xl"
                onClick={() => onOpen(session)}
              />
            )}
            <Badges session={session} needApproval={needApproval} />
            <SessionFacts
              session={session}
              room={findSessionRoom(session, rooms)}
              registered={registered}
              now={now}
            />
            <CalendarDelivery session={session} readOnly={readOnly} />
            {isAhead && (
              <p className="mt-2 text-xs font-medium text-primary">
                {sessionStartTimeLabel(start, now, { t })}
              </p>
            )}
            {startNote && (can_start || isDraftWithoutRoom) && (
              <StartNote className="mt-3 w-fit" notice={startNote} reason={accessReason} />
            )}
          </div>
        </div>
        <Actions {...props} readOnly={readOnly} registered={registered.value} />
        {onOpen && (
          <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground @max-3xl:hidden" />
        )}
      </div>
    </Card>
  )
}
