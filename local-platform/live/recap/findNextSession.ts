import { textOf } from '@protocol/fields'
import { nextRecurringOccurrence } from '@/public/model/event-state/nextRecurringOccurrence'
import { toInstant } from '@/public/model/eventFields'
import { type EventRecord, sessionsIn, startingWithin } from '../../events/eventRecords'
import { readRegistrationSettings, sessionWordOf } from '../../events/eventSettings'
import { findEventState, publicityOf } from '../../events/publicEvent'
import { isFullForNewcomers } from '../../events/registrations/waitlist'
import { letOthersWork } from '../../ground/inPieces'
import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { Room } from '../../workspace/rooms/roomRecord'
import { roomKeyOf } from '../rooms/roomRecords'

/** Sessions are read in portions: a clinic's room may have thousands, and anybody may ask. */
const MAX_AT_ONCE = 20

/**
 * A host who runs over by some minutes still reads of the session that should have begun: its
 * people wait.
 */
const LATE_MS = 30 * 60_000

/** What somebody without a seat can do to get one. */
function signupFor(platform: Platform, session: EventRecord) {
  const { hasWaitlist, approvalMode } = readRegistrationSettings(session)
  if (isFullForNewcomers(platform, session)) return hasWaitlist ? 'waitlist' : 'full'
  return approvalMode === 'manual' ? 'request' : 'register'
}

function describeUpcoming(platform: Platform, session: EventRecord, forHost: boolean, since: number) {
  const isListed = publicityOf(platform, session) === 'listed'
  if (!forHost && !isListed) return []
  const now = platform.clock.now()
  const state = findEventState(platform, session.id)
  if (!state || state.status === 'draft' || state.status === 'cancelled') return []
  const series = nextRecurringOccurrence(state, now)
  if (series?.exhausted) return []
  const start = series ? series.start : toInstant(state.scheduled_start)
  // Guests hear only of what they can sign up for. An open live stream, unlike a webinar, takes no registrations.
  const canSignUp = !state.registration_not_required || sessionWordOf(session) === 'webinar'
  const isPublic = state.registration_state === 'open' && canSignUp && isListed
  // A session that was started early is the one just left, not the next.
  const hasBegun = series ? series.live : state.status === 'live' || state.status === 'ended'
  if (!start || start <= since || hasBegun || !(forHost || isPublic)) return []
  return [
    {
      id: session.id,
      startsAt: new Date(start).toISOString(),
      title: textOf(state.title),
      isWebinar: state.session_noun === 'webinar',
      signup: signupFor(platform, session),
    },
  ]
}

/** The session of a room that starts next; for a host also one that they have planned elsewhere. Null when there is none. */
export async function findNextSession(
  platform: Platform,
  room: Stored<Room>,
  { hostId, leftId }: { hostId: string | null; leftId: string },
) {
  const sessions = sessionsIn(platform)
  const forHost = hostId !== null
  const inRoom = { roomId: oneOf([room.id, roomKeyOf(room)]) }
  const wanted = { ownerId: room.ownerId, ...(forHost ? { anyOf: [inRoom, { createdBy: hostId }] } : inRoom) }
  const now = platform.clock.now()
  const since = now - (forHost ? LATE_MS : 0)
  const upcoming = []
  for (const time of startingWithin({ from: since })) {
    const ids = sessions.listPieces({ ...wanted, ...time }, { orderBy: 'scheduledStart' }).flat()
    for (let from = 0; from < ids.length; from += MAX_AT_ONCE) {
      if (from > 0) await letOthersWork()
      const some = sessions.getAll(ids.slice(from, from + MAX_AT_ONCE))
      const found = some.flatMap((session) =>
        // The session that was just left is only the next one if it is a series.
        describeUpcoming(platform, session, forHost, session.id === leftId ? now : since),
      )
      upcoming.push(...found)
      // Series are ordered by their first date, so all of them must be read.
      if (found.length > 0 && time.recurringEvent !== true) break
    }
  }
  const inOrder = upcoming.toSorted((one, other) => one.startsAt.localeCompare(other.startsAt))
  // Guests who leave a weekly class are more likely to come to its next date than to a full event of others before it.
  const forGuest = inOrder.find(({ id, signup }) => signup !== 'full' || id === leftId)
  return (forHost ? null : forGuest) ?? inOrder[0] ?? null
}
