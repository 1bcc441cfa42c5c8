import { DAY_MS } from '@protocol/durations'
import { Refusal } from '../../ground/refusal'
import { sameText } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { type EventRecord, isSessionOf, sessionsIn, startingWithin, STILL_TO_COME } from '../eventRecords'
import { nextStartOf, readSchedule, titleOf } from '../eventSettings'
import { lifecycleOf } from './showSession'

/** Whether people still hold links to a session that is to come or runs. */
export function isAhead(platform: Platform, session: EventRecord): boolean {
  const lifecycle = lifecycleOf(platform, session)
  if (lifecycle !== 'published') return lifecycle === 'live'
  const now = platform.clock.now()
  const start = nextStartOf(session, now)
  return start === null || start + readSchedule(session).durationMs > now
}

/** No session is longer. */
const LONGEST_MS = DAY_MS
/** Far more than are ever planned for one day in a room. A script could store gigabytes. */
const MAX_PIECES = 10

/** The titles of what is still planned in a room: invitations and personal links lead there. */
export function listPlannedIn(
  platform: Platform,
  { id, ownerId, name, roomPermalink }: Stored<Room>,
  most: number,
): string[] {
  const sessions = sessionsIn(platform)
  const times = [
    ...startingWithin({ from: platform.clock.now() - LONGEST_MS }),
    { scheduledStart: null },
    { heldInRoomId: id },
  ]
  const pieces = [id, roomPermalink, name.trim()].filter(Boolean).flatMap((roomName) =>
    times.flatMap((time) => {
      const inRoom = { ownerId, roomId: sameText(roomName), ...time, ...STILL_TO_COME }
      return sessions.listPieces(inRoom).slice(0, MAX_PIECES)
    }),
  )
  const titles: string[] = []
  for (const sessionId of new Set(pieces.flat())) {
    const session = sessions.get(sessionId)
    if (session && isAhead(platform, session) && isSessionOf(platform, session, id))
      titles.push(titleOf(session))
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
