import { BACK_WITHIN_MS } from '../live/people/recognise'
import { guestsWithHosts, isBetweenGuests } from '../live/people/talks'
import type { LiveRoom } from '../live/rooms/liveRoom'
import { hasSaidGoodbye, type RoomState } from '../live/rooms/roomState'
import { isOffAir, isRehearsal } from '../live/session/kinds'
import type { EventRecord } from './eventRecords'
import { endOfRun, readSchedule } from './eventSettings'

/** When the present guests came to the hosts. Null before the first guest. */
function nextGuestAt(room: LiveRoom, state: RoomState, now: number): number | null {
  const guests = guestsWithHosts(room)
  if (guests.length === 0) return isBetweenGuests(room) ? now : null
  // The first talk has no start time, because it also contains everything that was prepared.
  return state.talks?.at(-1)?.since || Math.min(...guests.map(({ cameAt = 0 }) => cameAt))
}

/** Guests who leave sooner only looked in, or had problems with the sound. */
const SHORTEST_MEETING_MS = 10 * 60_000

/**
 * Guests of the next meeting may arrive this long before the previous ones leave. People who
 * overlap longer took part together.
 */
const GOODBYE_MS = 3 * 60_000

/**
 * When all guests of an appointment had left, because it often ends early. Infinity if they
 * haven't.
 */
function goodbyeBefore({ attendance, awayUntil }: RoomState, nextGuestAt: number): number {
  const guests = Object.values(attendance).filter(
    ({ isHostOf, stays }) => !isHostOf && (stays[0]?.from.at ?? nextGuestAt) < nextGuestAt - GOODBYE_MS,
  )
  const startedAt = Math.min(...guests.map(({ stays }) => stays[0]?.from.at ?? Infinity))
  const endedAt = Math.max(
    ...guests.map(({ stays }) => {
      const before = stays.filter(({ from }) => from.at < nextGuestAt)
      // Somebody who comes back within minutes had left by mistake.
      const graceMs = before.length < stays.length ? BACK_WITHIN_MS : 0
      return (before.at(-1)?.to?.at ?? Infinity) + graceMs
    }),
  )
  const hasLeft = ({ pages, stays }: (typeof guests)[number]) =>
    pages.some((one) => hasSaidGoodbye({ awayUntil }, one)) ||
    // Most people just close the page, so the end of their last stay counts, too.
    (stays.at(-1)?.to?.at ?? Infinity) <= nextGuestAt
  const haveAllLeft = guests.length > 0 && guests.every(hasLeft)
  return haveAllLeft && endedAt - startedAt >= SHORTEST_MEETING_MS ? endedAt : Infinity
}

/** When a session ends as planned. If it has only just begun here, its record still says when it was held last week. */
const plannedEndOf = ({ webinarEndedAt, eventId, eventSince }: RoomState, session: EventRecord): number =>
  webinarEndedAt ?? endOfRun(session, session.id === eventId ? eventSince : undefined)

/** Whether the people who came to the hosts at this time came after the planned session. */
export function cameAfterSession(state: RoomState, session: EventRecord, at: number): boolean {
  if (isRehearsal(state)) return at > (state.webinarEndedAt ?? Infinity)
  const plannedEnd = plannedEndOf(state, session)
  const goodbye = goodbyeBefore(state, at)
  // If the first guest leaves early, the session may go on with others, for example in office
  // hours. So only a goodbye in the second half counts as its end.
  const isEarlyEnd = goodbye > plannedEnd - readSchedule(session).durationMs / 2
  return at > (isEarlyEnd ? Math.min(plannedEnd, goodbye) : plannedEnd)
}

/**
 * Whether the hosts have stayed in the room after a planned session, and now see another guest or
 * wait for one. People of the session must not see or hear that.
 */
export function isAfterSession(room: LiveRoom, session: EventRecord, now: number): boolean {
  const { state } = room
  if (!state || !isOffAir(state)) return false
  const nextAt = nextGuestAt(room, state, now)
  if (nextAt === null) return false
  // Until the next guest comes, more people may still arrive for the session itself.
  const isGuestExpected = guestsWithHosts(room).length > 0
  if (isBetweenGuests(room) && !isGuestExpected && !isRehearsal(state))
    return now > plannedEndOf(state, session)
  return cameAfterSession(state, session, nextAt)
}
