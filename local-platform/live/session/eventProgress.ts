import { sessionsIn } from '../../events/eventRecords'
import { endOfRun, isDue, needsRegistration } from '../../events/eventSettings'
import type { Platform } from '../../platform'
import { BACK_WITHIN_MS } from '../people/recognise'
import { guestsWithHosts } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { hasHadAudience, isOnAir, isRehearsal, isWebinarOver, plannedKindOf } from './kinds'

/** How far the event is that a room holds: doors, waiting room, and the hosts of the next one ask here. */

/** Whether the event's time has come, and nobody has come for it yet. */
export function isEventAwaited(platform: Platform, state: RoomState): boolean {
  const held = sessionsIn(platform).get(state.eventId ?? '')
  return held !== null && isDue(held, platform.clock.now()) && !state.talks?.length && !hasHadAudience(state)
}

/**
 * Whether an event is over, though its hosts have stayed. People who come now want to see the
 * hosts, and ask to be let in. A webinar is over when its hosts end it. A live stream, or a meeting
 * with registration, is over after its planned time, and once nobody is there for it.
 */
export function isEventOver(platform: Platform, room: LiveRoom): boolean {
  const { state, audience } = room
  if (!state?.eventId) return false
  if (isWebinarOver(state)) return true
  const event = sessionsIn(platform).get(state.eventId)
  if (event?.heldInRoomId !== room.id || plannedKindOf(platform, event.id) === 'webinar') return false
  if (isOnAir(state) || !(isRehearsal(state) || needsRegistration(platform, event))) return false
  const isAnybodyThere = audience.present().length > 0 || guestsWithHosts(room).length > 0
  return !isAnybodyThere && platform.clock.now() > endOfRun(event)
}

/**
 * Whether the event is also over for its own people. If they come back now, they must be let in
 * like anybody else.
 */
export const isEventOverForAll = (platform: Platform, room: LiveRoom): boolean =>
  isEventOver(platform, room) &&
  platform.clock.now() > (room.state?.guestLostAt ?? -Infinity) + BACK_WITHIN_MS
