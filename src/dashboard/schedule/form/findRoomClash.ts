import { MINUTE_MS } from '@protocol/durations'
import type { Room } from '@/dashboard/rooms/room'
import { seriesOccurrencesBetween, sessionDurationMs } from '@/dashboard/sessions/series/seriesRule'
import {
  getScheduledSessionId,
  isOpenSessionStatus,
  scheduledSessionStart,
  scheduledSessionStatus,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { serverNow } from '@/lib/time/serverNow'
import { nextRecurringOccurrence } from '@/public/model/event-state/nextRecurringOccurrence'
import { type MeetingForm, startInstantOf } from './meetingForm'

interface Schedule {
  stored: SessionRecord | null
  sessions: readonly SessionRecord[]
  rooms: readonly Room[]
}

/** A series is stored as completed after each of its meetings. */
function isToCome(session: SessionRecord): boolean {
  const status = scheduledSessionStatus(session)
  return isOpenSessionStatus(status) || (status === 'completed' && session.recurringEvent === true)
}

/**
 * Finds another session planned in the same room at the same time, mostly by a colleague: the
 * people of both would meet in one call. Of a series, only the first meeting is checked.
 */
export function findRoomClash(
  { scheduled_start, timezone, duration_minutes, room_id }: MeetingForm,
  { stored, sessions, rooms }: Schedule,
  now = serverNow(),
): SessionRecord | undefined {
  const start = Date.parse(startInstantOf(scheduled_start, timezone, stored) ?? '')
  const end = start + sessionDurationMs({ duration_minutes: Number(duration_minutes) })
  const room = findSessionRoom({ room_id }, rooms)
  // Visits may overlap: the doctor sees one patient after the other.
  if (!room || room.kind === 'visit' || !end) return undefined
  return sessions.find((other) => {
    const isOther = !stored || getScheduledSessionId(other) !== getScheduledSessionId(stored)
    if (!isOther || !isToCome(other) || findSessionRoom(other, rooms) !== room) return false
    const earliest = start - sessionDurationMs(other) + MINUTE_MS
    const starts = seriesOccurrencesBetween(other, earliest, end - MINUTE_MS) ?? [
      scheduledSessionStart(other),
    ]
    // A meeting of a series that was held early is over, though its planned time is still to come.
    const next = nextRecurringOccurrence(other, now)
    if (next?.exhausted) return false
    return starts.some((at) => at && +at >= Math.max(earliest, next?.start ?? 0) && +at < end)
  })
}
