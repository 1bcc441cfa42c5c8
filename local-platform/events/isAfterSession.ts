import { isBetweenGuests, isHost } from '../live/people/talks'
import type { LiveRoom } from '../live/rooms/liveRoom'
import type { RoomState } from '../live/rooms/roomState'
import { BACK_WITHIN_MS } from '../live/session/eventProgress'
import { isOffAir, isRehearsal } from '../live/session/kinds'
import type { EventRecord } from './eventRecords'
import { endOfRun, readSchedule } from './eventSettings'

/** When those came with whom the hosts are now; null before the first guest. */
function nextGuestAt(room: LiveRoom, state: RoomState, now: number): number | null {
  const guests = [...room.participants.values()].filter((participant) => !isHost(state, participant))
  if (guests.length === 0) return isBetweenGuests(room) ? now : null
  // The talk with the first guests of all also holds what was prepared, and so has no such time.
  return state.talks?.at(-1)?.since || Math.min(...guests.map(({ cameAt = 0 }) => cameAt))
}

/** Whoever is gone sooner has only looked in, or had no sound. */
const SHORTEST_MEETING_MS = 10 * 60_000

/** People who meet at the door, as one says goodbye to the hosts. Who is there for longer takes part. */
const GOODBYE_MS = 3 * 60_000

/** Appointments often end before their time: when all of their guests have gone. Infinity if they have not. */
function goodbyeBefore({ attendance = {}, awayUntil = {} }: RoomState, nextGuestAt: number): number {
  const guests = Object.entries(attendance).filter(
    ([, { isHostOf, stays }]) => !isHostOf && (stays[0]?.from.at ?? nextGuestAt) < nextGuestAt - GOODBYE_MS,
  )
  const startedAt = Math.min(...guests.map(([, { stays }]) => stays[0]?.from.at ?? Infinity))
  const endedAt = Math.max(
    ...guests.map(([, { stays }]) => {
      const before = stays.filter(({ from }) => from.at < nextGuestAt)
      // Whoever is back within minutes has pressed the wrong button.
      const graceMs = before.length < stays.length ? BACK_WITHIN_MS : 0
      return (before.at(-1)?.to?.at ?? Infinity) + graceMs
    }),
  )
  const hasLeft = ([id, { otherIds = [], stays }]: (typeof guests)[number]) =>
    [id, ...otherIds].some((one) => awayUntil[one] === 0) ||
    // Most people close the page, or the laptop, and say no goodbye. Whoever is back is there still.
    (stays.at(-1)?.to?.at ?? Infinity) <= nextGuestAt
  const haveAllLeft = guests.length > 0 && guests.every(hasLeft)
  return haveAllLeft && endedAt - startedAt >= SHORTEST_MEETING_MS ? endedAt : Infinity
}

/** Whether whoever came to the hosts at a time was there after a planned session. */
export function cameAfterSession(state: RoomState, session: EventRecord, at: number): boolean {
  if (isRehearsal(state)) return at > (state.webinarEndedAt ?? Infinity)
  const plannedEnd = state.webinarEndedAt ?? endOfRun(session)
  const goodbye = goodbyeBefore(state, at)
  // Office hours go on after their first guest.
  const isEarlyEnd = goodbye > plannedEnd - readSchedule(session).durationMs / 2
  return at > (isEarlyEnd ? Math.min(plannedEnd, goodbye) : plannedEnd)
}

/**
 * Whether hosts who have stayed in a room after a planned session see another guest there by now, or wait for one: nothing of
 * that is for the people of the session.
 */
export function isAfterSession(room: LiveRoom, session: EventRecord, now: number): boolean {
  const { state } = room
  if (!state || !isOffAir(state)) return false
  const nextAt = nextGuestAt(room, state, now)
  if (nextAt === null) return false
  // Before the next guest has come, nobody knows whether more come for it.
  const isGuestExpected = [...room.participants.values()].some((participant) => !isHost(state, participant))
  if (isBetweenGuests(room) && !isGuestExpected && !isRehearsal(state))
    return now > (state.webinarEndedAt ?? endOfRun(session))
  return cameAfterSession(state, session, nextAt)
}
