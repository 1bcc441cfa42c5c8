/*
 * Maps the agenda's sessions to plain rows that a list can show without knowing the session
 * record.
 */
import { firstText } from '@protocol/fields'
import { getRoomName } from '@/dashboard/rooms/room'
import { invitingHostOf } from '@/dashboard/sessions/sessionRecord'
import { sessionTimeLabel } from '@/dashboard/sessions/sessionStartTimeLabel'
import { useTranslation } from '@/lib/language/translate'
import { useAgenda } from '../../data/sessions'

/** The sessions that are live, then those of the next 24 hours, in words. */
export function useActivity() {
  const t = useTranslation()
  const { running, nextDaySessions, now } = useAgenda()
  return [...running, ...nextDaySessions].map((session) => {
    const isLive = session.status === 'live'
    const host = invitingHostOf(session)
    // The inviting host comes first, then the host_name field, then the room's name. If the result
    // equals the title it is blanked below, so that a row does not say the same thing twice. A
    // live session without a start reads "Live" instead of a time.
    const who = host || firstText(session, 'host_name') || getRoomName(session.room ?? {}, '')
    return {
      id: session.id,
      type: session.session_type,
      isLive,
      text: session.title,
      host,
      who: who === session.title ? '' : who,
      when: isLive && !session.start ? t('Live') : sessionTimeLabel(session, now, t),
    }
  })
}
