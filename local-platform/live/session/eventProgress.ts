import { sessionsIn } from '../../events/eventRecords'
import { endOfRun, isDue, needsRegistration } from '../../events/eventSettings'
import type { Platform } from '../../platform'
import type { LiveRoom } from '../rooms/liveRoom'
import { runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { hasHadAudience, isOnAir, isRehearsal, isWebinarOver, plannedKindOf } from './kinds'

/** How far the event is that a room holds: doors, waiting room, and the hosts of the next one ask here. */

/** Whether it is time, and nobody has come yet. */
export function isEventAwaited(platform: Platform, state: RoomState): boolean {
  const held = sessionsIn(platform).get(state.eventId ?? '')
  return held !== null && isDue(held, platform.clock.now()) && !state.talks?.length && !hasHadAudience(state)
}

/**
 * Whether an event is over whose hosts have stayed: whoever comes now wants to see them, and asks to be let in. Webinars are
 * ended by their hosts. A live stream, and a meeting with registration, keep others out for their planned time, and then for
 * as long as anybody is there for them.
 */
export function isEventOver(platform: Platform, room: LiveRoom): boolean {
  const { state, participants, audience } = room
  if (!state?.eventId) return false
  if (isWebinarOver(state)) return true
  const event = sessionsIn(platform).get(state.eventId)
  if (event?.heldInRoomId !== room.id || plannedKindOf(platform, event.id) === 'webinar') return false
  if (isOnAir(state) || !(isRehearsal(state) || needsRegistration(platform, event))) return false
  const isAnybodyThere =
    audience.present().length > 0 ||
    [...participants.values()].some((participant) => !participant.standing && !runsRoom(state, participant))
  return !isAnybodyThere && platform.clock.now() > endOfRun(event)
}

/** Somebody whose device has died is back within this time, perhaps on another one. */
export const BACK_WITHIN_MS = 5 * 60_000

/** Whether it is over for its own people, too: whoever of them comes back now wants to see its hosts, as anybody else. */
export const isEventOverForAll = (platform: Platform, room: LiveRoom): boolean =>
  isEventOver(platform, room) &&
  platform.clock.now() > (room.state?.guestLostAt ?? -Infinity) + BACK_WITHIN_MS
