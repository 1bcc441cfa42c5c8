import { textOf } from '@protocol/fields'
import { nextRecurringOccurrence } from '@/public/model/event-state/nextRecurringOccurrence'
import { toInstant } from '@/public/model/eventFields'
import { type EventRecord, firstText, sessionsIn } from '../../events/eventRecords'
import { findEventState, publicityOf } from '../../events/publicEvent'
import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { roomKeyOf } from '../rooms/roomRecords'

function describeUpcoming(platform: Platform, session: EventRecord, forHost: boolean) {
  const now = platform.clock.now()
  const state = findEventState(platform, session.id)
  if (!state || state.status === 'draft' || state.status === 'cancelled') return []
  const series = nextRecurringOccurrence(state, now)
  const start = series ? !series.exhausted && series.start : toInstant(state.scheduled_start)
  const isWebinar = state.session_noun === 'webinar'
  // Guests hear only of what they can sign up for.
  const isPublic =
    state.registration_state === 'open' &&
    (isWebinar || !state.registration_not_required) &&
    publicityOf(platform, session) === 'listed'
  // A session that was started early is the one just left, not the next.
  const isOn = series ? !series.exhausted && series.live : state.status === 'live' || state.status === 'ended'
  if (!start || start <= now || isOn || !(forHost || isPublic)) return []
  const request = firstText(session, 'approval_mode', 'registration_approval_mode') === 'manual'
  const signup = state.no_seat_left ? 'waitlist' : request ? 'request' : 'register'
  return [
    {
      id: session.id,
      startsAt: new Date(start).toISOString(),
      title: textOf(state.title),
      isWebinar,
      signup,
    },
  ]
}

/** The session of a room that starts next; null when none is planned. */
export function findNextSession(platform: Platform, room: Stored<Room>, forHost: boolean) {
  const sessions = sessionsIn(platform).list({
    ownerId: room.ownerId,
    roomId: oneOf([room.id, roomKeyOf(room)]),
  })
  const upcoming = sessions.flatMap((session) => describeUpcoming(platform, session, forHost))
  return upcoming.toSorted((one, other) => one.startsAt.localeCompare(other.startsAt))[0] ?? null
}
