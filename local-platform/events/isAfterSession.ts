import { isBetweenGuests, isHost } from '../live/people/talks'
import type { LiveRoom } from '../live/rooms/liveRoom'
import type { RoomState } from '../live/rooms/roomState'
import { isOffAir, isRehearsal } from '../live/session/kinds'
import type { EventRecord } from './eventRecords'
import { endOfRun } from './eventSettings'

/** When those came with whom the hosts are now; null before the first guest. */
function nextGuestAt(room: LiveRoom, state: RoomState, now: number): number | null {
  const guests = [...room.places.values()].filter((place) => !isHost(state, place))
  if (guests.length === 0) return isBetweenGuests(room) ? now : null
  // The talk with the first guests of all also holds what was prepared, and so has no such time.
  return state.talks?.at(-1)?.since || Math.min(...guests.map(({ cameAt = 0 }) => cameAt))
}

/**
 * Whether hosts who have stayed in a room after a planned session see another guest there by now, or wait for one: nothing of
 * that is for the people of the session.
 */
export function isAfterSession(room: LiveRoom, session: EventRecord, now: number): boolean {
  const { state } = room
  if (!state || !isOffAir(state)) return false
  const endedAt = state.webinarEndedAt ?? (isRehearsal(state) ? Infinity : endOfRun(session))
  return Number(nextGuestAt(room, state, now)) > endedAt
}
