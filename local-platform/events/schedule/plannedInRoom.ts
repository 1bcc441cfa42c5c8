import { Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { type EventRecord, readFirstText, isSessionOf, sessionsIn } from '../eventRecords'
import { nextStartOf, readSchedule, titleOf } from '../eventSettings'
import { lifecycleOf } from './showSession'

/** Whether people still hold links to a session that is to come or runs. */
function isAhead(platform: Platform, session: EventRecord): boolean {
  const lifecycle = lifecycleOf(platform, session)
  if (lifecycle !== 'published') return lifecycle === 'live'
  const now = platform.clock.now()
  const start = nextStartOf(session, now)
  return start === null || start + readSchedule(session).durationMs > now
}

/** The titles of what is still planned in a room: invitations and personal links lead there. */
export function listPlannedIn(
  platform: Platform,
  { id, ownerId, name, roomPermalink }: Stored<Room>,
  most: number,
): string[] {
  // Filters by the room first. A workspace may have thousands of sessions, and checking each would
  // delay other requests.
  const names = [id, roomPermalink, name.trim().toLowerCase()]
  const titles: string[] = []
  for (const session of sessionsIn(platform).list({ ownerId })) {
    if (!names.includes(readFirstText(session, 'room_id').trim().toLowerCase())) continue
    if (isAhead(platform, session) && isSessionOf(platform, session, id)) titles.push(titleOf(session))
    if (titles.length === most) break
  }
  return titles
}

/** As many as somebody reads in a refusal. */
const MAX_NAMED = 10

/** Refuses to delete a room in which something is still planned. */
export function needUnbooked(platform: Platform, room: Stored<Room>) {
  const sessions = listPlannedIn(platform, room, MAX_NAMED)
  if (sessions.length === 0) return
  const titles = sessions.map((title) => `“${title}”`).join(', ')
  throw new Refusal(409, `This room is booked for ${titles}. Move or cancel what is planned there first.`, {
    code: 'ROOM_IS_BOOKED',
    sessions,
  })
}
