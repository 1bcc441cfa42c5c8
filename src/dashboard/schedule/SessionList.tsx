import { numberOf } from '@protocol/fields'
import { Ellipsis, Repeat } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import { getRoomName, type Room } from '@/dashboard/rooms/room'
import * as read from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { text, useTranslation } from '@/lib/language/translate'
import { getViewerTimeZone } from '@/lib/time/timeZones'
import { formatDateInTimeZone, formatTimeZoneAbbreviation } from '@/lib/time/zoneFormats'
import { kindOfType, SESSION_KINDS, SessionKindTile } from './sessionKinds'
import type { Scheduler } from './useScheduler'

const BADGES = {
  live: ['success', text('Live')],
  cancelled: ['destructive', text('Cancelled')],
  draft: ['warning', text('Draft')],
  completed: ['secondary', text('Ended')],
  scheduled: null,
} as const

const WHEN = { weekday: 'short', month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const

interface RowProps {
  session: read.SessionRecord
  rooms: readonly Room[]
  scheduler: Scheduler
}

/** What else can be done with a session in its state. */
function SessionMenu({ session, scheduler }: Omit<RowProps, 'rooms'>) {
  const t = useTranslation()
  const status = read.scheduledSessionStatus(session)
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          aria-label={t('More actions for {title}', { title: read.scheduledSessionTitle(session) })}
        >
          <Ellipsis aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem onSelect={() => scheduler.edit(session)}>{t('Edit')}</DropdownMenuItem>
        {status === 'draft' && (
          <DropdownMenuItem onSelect={() => scheduler.publish(session)}>{t('Publish')}</DropdownMenuItem>
        )}
        {status === 'draft' && (
          <DropdownMenuItem onSelect={() => scheduler.remove(session)}>{t('Delete')}</DropdownMenuItem>
        )}
        {status === 'scheduled' && (
          <DropdownMenuItem onSelect={() => scheduler.askToCancel(session)}>
            {t('Cancel event')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function SessionRow({ session, rooms, scheduler, index }: RowProps & { index: number }) {
  const t = useTranslation()
  const kind = kindOfType(read.scheduledSessionType(session))
  const [start, zone, room] = [
    read.scheduledSessionStart(session),
    getViewerTimeZone(),
    findSessionRoom(session, rooms),
  ]
  const badge = BADGES[read.scheduledSessionStatus(session)]
  const registered = numberOf(session.registrant_count)
  const facts = [
    start
      ? `${formatDateInTimeZone(start, zone, WHEN)} ${formatTimeZoneAbbreviation(start, zone)}`
      : t('Start time missing'),
    t(SESSION_KINDS[kind].label),
    room && !session.ownRoomId && getRoomName(room),
    registered > 0 && t('{count} registered', { count: registered }),
  ]
  return (
    <li
      className="relative flex items-center gap-3 rounded-xl border bg-card p-3 transition-colors hover:border-control motion-safe:animate-rise sm:gap-4 sm:px-4"
      style={{ animationDelay: `${Math.min(index, 12) * 30}ms` }}
    >
      <SessionKindTile type={kind} />
      <div className="min-w-0 flex-1">
        <div className="flex items-center gap-2">
          <button
            type="button"
            className="focus-ring truncate rounded font-medium after:absolute after:inset-0"
            onClick={() => (kind === 'webinar' ? scheduler.manage(session) : scheduler.edit(session))}
          >
            {read.scheduledSessionTitle(session)}
          </button>
          {Boolean(session.recurringEvent) && (
            <Repeat aria-label={t('Repeats')} className="size-3.5 shrink-0 text-muted-foreground" />
          )}
          {badge && <Badge variant={badge[0]}>{t(badge[1])}</Badge>}
        </div>
        <p className="text-sm text-muted-foreground sm:truncate">{facts.filter(Boolean).join(' · ')}</p>
      </div>
      {!session.hostedOnly && <SessionMenu session={session} scheduler={scheduler} />}
    </li>
  )
}

/** Sessions one below the other, each with its actions. */
export const SessionList = ({
  sessions,
  ...row
}: Omit<RowProps, 'session'> & { sessions: readonly read.SessionRecord[] }) => (
  <ul className="flex flex-col gap-2">
    {sessions.map((session, index) => (
      <SessionRow key={read.getScheduledSessionId(session)} session={session} index={index} {...row} />
    ))}
  </ul>
)
