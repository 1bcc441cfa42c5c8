import { firstText } from '@protocol/fields'
import { getRoomName } from '@/dashboard/rooms/room'
import { sessionStartTimeLabel } from '@/dashboard/sessions/sessionStartTimeLabel'
import { useTranslation } from '@/lib/language/translate'
import { useAgenda } from '../../data/sessions'

/** The sessions that are live, then those of the next 24 hours, in words. */
export function useActivity() {
  const t = useTranslation()
  const { liveSessions, nextDaySessions, now } = useAgenda()
  return [...liveSessions, ...nextDaySessions].map((session) => {
    const isLive = session.status === 'live'
    return {
      id: session.id,
      type: session.session_type,
      isLive,
      text: session.title,
      who: firstText(session, 'host_name') || getRoomName(session.room ?? {}, ''),
      when: sessionStartTimeLabel(session.start, now, { isLive, t }),
    }
  })
}
