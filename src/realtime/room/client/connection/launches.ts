import { forgetLaunchedSession, keepLaunchedSession, readLaunchedSession } from '@/lib/rooms/launchedSession'
import type { Room } from '../Room'

const nameOf = (meetingId: string, sessionId: string) => `${meetingId}/${sessionId}`

/**
 * The scheduled session for which a host has come now. A page that is loaded anew, or comes back, still has its address:
 * the room may hold something else by then, and stays with that.
 */
export const launchOf = ({ inputs: { meetingId, launchScheduledMeetingId: id } }: Room): string | null =>
  id && readLaunchedSession() !== nameOf(meetingId, id) ? id : null

/** The room has let this tab in: it has come for its session, and for none before. */
export function noteLaunch({ inputs: { meetingId, launchScheduledMeetingId: id } }: Room) {
  if (id) keepLaunchedSession(nameOf(meetingId, id))
  else forgetLaunchedSession()
}
