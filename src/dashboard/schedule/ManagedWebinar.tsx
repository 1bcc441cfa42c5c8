/*
 * Connects the schedule's managed entry, an id and a section, to the webinar manage dialog. It
 * finds the session by that id, works out whether and how it can be started, and hands the
 * scheduler's actions to the dialog. Changing the section writes back to the scheduler and closing
 * sets the entry to null, so the scheduler alone decides what is open.
 */
import { markLiveSeriesOccurrences } from '@/dashboard/sessions/series/markLiveSeriesOccurrences'
import {
  getScheduledSessionId,
  scheduledSessionStatus,
  scheduledSessionType,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { sessionStartLinks } from '@/dashboard/sessions/start/sessionStartLinks'
import { useOpenStartLink } from '@/dashboard/sessions/start/useOpenStartLink'
import { WebinarManageDialog } from '@/dashboard/webinars/manage/WebinarManageDialog'
import { useLastAnswer } from '@/lib/api/useLastAnswer'
import { useAuth } from '@/lib/session/AuthProvider'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { roomsFor } from './actions/scheduleRules'
import type { SchedulerDialogsProps } from './SchedulerDialogs'

/**
 * Both numbers go to scheduler.edit as the step at which the editor opens, so they must be kept in
 * line with the steps of the webinar wizard.
 */
const LANDING_STEP = 3
const EMAILS_STEP = 4

/** The manage dialog of the webinar that the schedule has opened. */
export default function ManagedWebinar({ scheduler, sessions, rooms }: SchedulerDialogsProps) {
  const { user } = useAuth()
  const now = useMinuteBoundaryClock()
  const openStartLink = useOpenStartLink()
  const { managed, setManaged } = scheduler
  const isManaged = (one: SessionRecord) => getScheduledSessionId(one) === managed?.id
  // It stays for whoever edits it, though a colleague has deleted it.
  const session = useLastAnswer(sessions.find(isManaged), managed?.id)
  // This return has to follow all the hooks above, which must run in every render whether or not a
  // session is found.
  if (!managed || !session) return null
  // Needs all sessions together: another one may be running in the room of a series.
  const marked = markLiveSeriesOccurrences(sessions, (one) => findSessionRoom(one, rooms), now)
  // A session kept after its deletion is no longer among the marked ones; the unmarked copy then
  // stands in, so that the access can still be worked out.
  const access = sessionStartLinks(marked.find(isManaged) ?? session, rooms, now, { viewer: user })
  // Decides which actions exist: only a draft can be deleted, while cancelling is left to
  // scheduler.mayCancel. An undefined handler tells the dialog that the action is not offered.
  const status = scheduledSessionStatus(session)
  // The page and the mails of other sessions have no settings.
  const isWebinar = scheduledSessionType(session) === 'webinar'
  return (
    <WebinarManageDialog
      session={session}
      rooms={roomsFor(session, user, { sessions, rooms })}
      section={managed.section}
      startAccess={access}
      onSectionChange={(section) => setManaged({ ...managed, section })}
      onClose={() => setManaged(null)}
      onSave={scheduler.update}
      onCancel={scheduler.mayCancel(session) ? scheduler.askToCancel : undefined}
      onDelete={status === 'draft' ? scheduler.remove : undefined}
      onPublish={scheduler.publish}
      onStart={(link) => openStartLink(access.startUrl || link)}
      {...(isWebinar && {
        // For other types the spread adds nothing, so neither handler is passed.
        onEditEmails: (webinar) => scheduler.edit(webinar, EMAILS_STEP),
        onEditLanding: (webinar) => scheduler.edit(webinar, LANDING_STEP),
      })}
    />
  )
}
