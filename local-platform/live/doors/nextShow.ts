import { type EventRecord, sessionsIn, startingWithin, STILL_TO_COME } from '../../events/eventRecords'
import {
  isDue,
  isForInvited,
  needsRegistration,
  nextStartOf,
  readSchedule,
  titleOf,
} from '../../events/eventSettings'
import { publicityOf } from '../../events/publicEvent'
import { noneOf, oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { roomKeyOf } from '../rooms/roomRecords'

const MAX_AHEAD = 20
/** A show that has begun may still be due. */
const BEGUN_WITHIN_MS = 12 * 3_600_000

/** When an event begins, as pages read it. */
export const showStart = (session: EventRecord, startMs: number) => ({
  scheduled_start: new Date(startMs).toISOString(),
  duration_minutes: readSchedule(session).durationMs / 60_000,
})

/** The next webinar or live stream of a room, of which strangers may know, however far ahead it is. */
function findNextShow(platform: Platform, room: Stored<Room>): EventRecord | undefined {
  const now = platform.clock.now()
  const startOf = (session: EventRecord) => nextStartOf(session, now) ?? 0
  const place = { ownerId: room.ownerId, roomId: oneOf([room.id, roomKeyOf(room)]) }
  const shows = { ...STILL_TO_COME, ...place, sessionType: noneOf(['meeting']) }
  const soonest = { orderBy: 'scheduledStart', limit: MAX_AHEAD } as const
  return startingWithin({ from: now - BEGUN_WITHIN_MS })
    .flatMap((time) => sessionsIn(platform).list({ ...shows, ...time }, soonest))
    .filter((session) => startOf(session) > now || isDue(session, now))
    .filter((session) => publicityOf(platform, session) === 'listed' && !isForInvited(platform, session))
    .toSorted((one, other) => startOf(one) - startOf(other))[0]
}

/**
 * The next webinar or live stream of an empty room, for people who come to watch by a link that names only the room, such
 * as that of a co-host. It's no plan for those who come to talk: their host may open the room at any moment.
 */
export function describeNextShow(platform: Platform, room: Stored<Room>) {
  const show = findNextShow(platform, room)
  const startMs = show && nextStartOf(show, platform.clock.now())
  if (!show || !startMs) return {}
  const start = showStart(show, startMs)
  // Anybody can guess the name of a room, and its password may be there for this event.
  if (room.requirePassword) return { nextShow: start }
  const registerFor = needsRegistration(platform, show) ? show.id : undefined
  return { nextShow: { ...start, title: titleOf(show), registerFor } }
}
