import { useMemo } from 'react'
import { DAY_MS } from '@protocol/durations'
import { liveEntries } from '@/dashboard/home/homeLists'
import { markLiveSeriesOccurrences } from '@/dashboard/sessions/series/markLiveSeriesOccurrences'
import {
  endedSessionPatch,
  isLiveSessionStatus,
  scheduledSessionStart,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom, resolveSessionRoomId } from '@/dashboard/sessions/sessionRooms'
import {
  SCHEDULED_SESSIONS_QUERY_KEY,
  useHostScheduledSessions,
} from '@/dashboard/sessions/useHostScheduledSessions'
import {
  normalizeScheduledSession,
  startingSoonWebinars,
  upcomingWebinarStarts,
  type ScheduledSession,
} from '@/dashboard/sessions/webinarStarts'
import { apiClient } from '@/lib/api/apiClient'
import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { useConsoleAccess } from '../access/WorkspaceProvider'
import type { ConsoleClient } from './consoleClient'
import { useAllRooms } from './rooms'

const DUE_MS = 30 * 60_000

/** What runs now and what comes next: the frame's banner, counter and activity, and the launch, all draw on it. */
export function useAgenda() {
  const { data: records, isPending } = useHostScheduledSessions({ refetchOnMount: true })
  const { rooms, isLoading: areRoomsLoading } = useAllRooms()
  const now = useMinuteBoundaryClock()
  return useMemo(() => {
    const marked = markLiveSeriesOccurrences(records, (session) => findSessionRoom(session, rooms), now)
    const sessions = marked.map((session): ScheduledSession => normalizeScheduledSession(session, rooms))
    const msAhead = ({ start }: ScheduledSession) => (start?.getTime() ?? NaN) - now.getTime()
    return {
      now,
      rooms,
      isLoading: isPending || areRoomsLoading,
      liveSessions: sessions.filter(({ status }) => isLiveSessionStatus(status)),
      // Also meetings that were started in a room without being planned. Most are.
      running: liveEntries(marked, rooms).map((one): ScheduledSession =>
        normalizeScheduledSession(one, rooms),
      ),
      nextDaySessions: sessions
        .filter(
          (session) => session.status === 'scheduled' && msAhead(session) >= 0 && msAhead(session) <= DAY_MS,
        )
        .toSorted((one, other) => msAhead(one) - msAhead(other)),
      /** What should begin about now, and has not. */
      dueSessions: sessions.filter(
        (session) => session.status === 'scheduled' && Math.abs(msAhead(session)) <= DUE_MS,
      ),
      webinarAlerts: startingSoonWebinars(records ?? [], rooms, { now }),
      upcomingWebinars: upcomingWebinarStarts(records ?? [], rooms, { now }),
    }
  }, [records, rooms, now, isPending, areRoomsLoading])
}

export type Agenda = ReturnType<typeof useAgenda>

/** Whether the user may enter the room of a session. One that invites them by name brings its room along. */
export function useCanAccessSessionRoom(): (session: SessionRecord) => boolean {
  const { canAccessRoom } = useConsoleAccess()
  const { rooms } = useAllRooms()
  return (session) =>
    Boolean(session.viewerRole || session.roomAccess) ||
    canAccessRoom(
      findSessionRoom(session, rooms) ?? resolveSessionRoomId(session, rooms, { fallbackSessionId: false }),
    )
}

/**
 * Takes a session out of the alerts. Its room is left alone: whoever is in it stays. A session that
 * a colleague has moved to a later time meanwhile isn't ended, because its registrants will come then.
 */
export const markSessionEnded = (client: ConsoleClient, session: ScheduledSession) =>
  client.change(SCHEDULED_SESSIONS_QUERY_KEY, async () => {
    const newest = await apiClient.entities.ScheduledMeeting.get(session.id)
    const start = newest && scheduledSessionStart(newest)
    if (start && start.getTime() > Math.max(serverNow(), session.start?.getTime() ?? 0))
      throw new Error(text('The webinar has been moved to another time, so it was not marked as ended.'))
    return apiClient.entities.ScheduledMeeting.update(session.id, endedSessionPatch())
  })
