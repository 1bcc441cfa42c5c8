/*
 * Draws sessions as cards, each with its start link, its management actions and a menu for the
 * rest. Every row works out its own access from the session, the rooms, the user and the current
 * time, and turns it into card properties; handlers that are left out mark what the viewer may not
 * do. Editing, managing, publishing and cancelling all go to the scheduler, which decides what
 * dialog opens, so the list itself holds no state.
 */
import { Ellipsis } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@/components/ui/DropdownMenu'
import type { Room } from '@/dashboard/rooms/room'
import { ScheduledEventCard } from '@/dashboard/sessions/card/ScheduledEventCard'
import * as read from '@/dashboard/sessions/sessionRecord'
import { hasSessionManagementRole } from '@/dashboard/sessions/sessionRoles'
import { startBlockNotice } from '@/dashboard/sessions/start/sessionStartAccess'
import { sessionStartLinks } from '@/dashboard/sessions/start/sessionStartLinks'
import { useOpenStartLink } from '@/dashboard/sessions/start/useOpenStartLink'
import { useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import type { Scheduler } from './useScheduler'

interface RowProps {
  session: read.SessionRecord
  rooms: readonly Room[]
  scheduler: Scheduler
}

/** What else can be done with a session in its state. */
function SessionMenu({ session, scheduler }: Omit<RowProps, 'rooms'>) {
  const t = useTranslation()
  // Publish and Delete are offered for drafts only, whereas cancelling is judged separately by
  // scheduler.mayCancel. Edit is there in every state.
  const status = read.scheduledSessionStatus(session)
  // Not modal, so the menu does not block the rest of the page while it is open.
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon"
          className="@max-3xl:absolute @max-3xl:top-2 @max-3xl:right-2"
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
        {scheduler.mayCancel(session) && (
          <DropdownMenuItem onSelect={() => scheduler.askToCancel(session)}>
            {t('Cancel event')}
          </DropdownMenuItem>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function SessionRow({ session, rooms, scheduler, index }: RowProps & { index: number }) {
  const { user } = useAuth()
  const now = useMinuteBoundaryClock()
  const openStartLink = useOpenStartLink()
  // Worked out anew from the current time in each render, so a start that becomes possible shows
  // up without reloading the sessions.
  const links = sessionStartLinks(session, rooms, now, {
    viewer: user,
    status: read.scheduledSessionStatus(session),
  })
  const type = read.scheduledSessionType(session)
  const isWebinar = type === 'webinar'
  // Only a live stream that people can join now gets an audience link, and only if the link may be
  // copied; in every other case the card receives an empty string.
  const isOpenStream = isLiveStreamType(type) && computeEventPageState(session).can_join
  // People who only present at another host's webinar can enter it, but not manage it.
  const isOfOthers = session.presenterOnly === true
  // A webinar opens in the manage dialog, any other type goes straight to the editor.
  const open = () => (isWebinar ? scheduler.manage(session) : scheduler.edit(session))
  // The card gets a copy of the session with the computed start link, so the record in the list
  // stays as it was. For a session with an ownRoomId the list of rooms is left empty. Two separate
  // flags limit the actions: presenterOnly removes opening, managing, registrants and statistics,
  // while hostedOnly removes the menu.
  return (
    <li>
      <ScheduledEventCard
        session={{ ...session, start_link: links.startUrl }}
        rooms={session.ownRoomId ? [] : rooms}
        index={index}
        startAccess={links}
        accessReason={links.reason}
        startNote={startBlockNotice(links.reason, hasSessionManagementRole(session, user))}
        onStart={links.canOpen ? openStartLink : undefined}
        audienceLink={isOpenStream && links.canCopy ? toPublicAppUrl(links.shareUrl) : ''}
        canViewRegistrants={!isOfOthers}
        {...(!isOfOthers && {
          onOpen: open,
          onManage: open,
          // Opens the manage dialog at the named section. Unlike open, this holds for every type:
          // a meeting is edited when its card is opened, yet its registrants and statistics are
          // shown in the manage dialog.
          onViewRegistrants: () => scheduler.manage(session, 'registrants'),
          onViewStats: () => scheduler.manage(session, 'analytics'),
        })}
      >
        {!session.hostedOnly && <SessionMenu session={session} scheduler={scheduler} />}
      </ScheduledEventCard>
    </li>
  )
}

/** Sessions, each with its actions. `markLiveSeriesOccurrences` must have marked every series. */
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
