import { forgetLaunchedSession, keepLaunchedSession, readLaunchedSession } from '@/lib/rooms/launchedSession'
import type { RoomCore } from '../RoomCore'

const nameOf = (meetingId: string, sessionId: string) => `${meetingId}/${sessionId}`

/**
 * The scheduled session that a host opens with this join; null when this tab has opened it before.
 * A reloaded page still has the session's address, but the room may hold another session by then.
 */
export const launchOf = ({ inputs: { meetingId, launchScheduledMeetingId: id } }: RoomCore): string | null =>
  id && readLaunchedSession() !== nameOf(meetingId, id) ? id : null

/** Call it when the room has let this tab in: its scheduled session then counts as launched. */
export function noteLaunch({ inputs: { meetingId, launchScheduledMeetingId: id } }: RoomCore) {
  if (id) keepLaunchedSession(nameOf(meetingId, id))
  else forgetLaunchedSession()
}
