/*
 * Turns the agenda's due sessions into entries ready to show, each with a path that this app can
 * open. Sessions whose links say that the user cannot open them are left out, judged by the user,
 * the session's status and access to its room.
 */
import { invitingHostOf } from '@/dashboard/sessions/sessionRecord'
import { sessionStartTimeLabel } from '@/dashboard/sessions/sessionStartTimeLabel'
import { sessionStartLinks } from '@/dashboard/sessions/start/sessionStartLinks'
import { useTranslation } from '@/lib/language/translate'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useAgenda, useCanAccessSessionRoom } from '../data/sessions'
import { pathInApp } from './decideLaunch'

/** The planned sessions that should begin about now and that the user may start. */
export function useDueSessions() {
  const t = useTranslation()
  const { user } = useWorkspace()
  const canAccessSessionRoom = useCanAccessSessionRoom()
  const { dueSessions, rooms, now } = useAgenda()
  return dueSessions.flatMap((session) => {
    const { id, title, status, start, session_type: type } = session
    const roomAllowed = canAccessSessionRoom(session)
    const links = sessionStartLinks(session, rooms, now, { viewer: user, status, roomAllowed })
    if (!links.canOpen) return []
    const host = invitingHostOf(session)
    // Empty parts are dropped before joining, so a session without an inviting host leaves no
    // dangling dot.
    const when = [sessionStartTimeLabel(start, now, { t }), host && t('Hosted by {name}', { name: host })]
    return [{ id, title, type, when: when.filter(Boolean).join(' · '), path: pathInApp(links.startUrl) }]
  })
}
