import type { Platform } from '../../platform'
import { attendeeIdOf } from '../audience/admissionTokens'
import { managesDoor } from '../clinic/visitDoor'
import { type Stay, staysOf } from '../people/stays'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isDoorShut } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { isEventOverForAll } from '../session/eventProgress'

/** Everybody whose connection breaks may be away for this long. */
const BROKEN_LINK_MS = 3 * 60_000

/** How long two people were there at the same time. */
export function timeTogether(ofOne: readonly Stay[], ofOther: readonly Stay[]): number {
  const endOf = ({ to }: Stay) => to?.at ?? Infinity
  const overlaps = ofOne.flatMap((one) =>
    ofOther.map((other) => Math.min(endOf(one), endOf(other)) - Math.max(one.from.at, other.from.at)),
  )
  return overlaps.filter((ms) => ms > 0).reduce((sum, ms) => sum + ms, 0)
}

/** How long a page may take to come in once a host has let it. */
const ON_THEIR_WAY_MS = 5 * 60_000

/**
 * Whether somebody whom a host has let in has not come in time. The host may be with others by
 * then.
 */
export const hasMissedEntry = ({ clock }: Platform, { state }: LiveRoom, letInAt: number): boolean =>
  state?.sessionType === 'meeting' && clock.now() - letInAt > ON_THEIR_WAY_MS

/**
 * Whether a guest has been away for too long to come back through a shut door without knocking.
 * Hosts let in one guest after the other, and an earlier one's laptop could wake up in the next
 * talk, or while the hosts speak about somebody. So guests may be away for as long as they were
 * together with each of the guests who are there now, or else with each of the hosts.
 */
function isAwayForLong(platform: Platform, room: LiveRoom, participantId: string): boolean {
  const { state } = room
  if (state?.sessionType !== 'meeting' || !isDoorShut(state)) return false
  const present = [...room.participants.values()]
  const mayLetIn = (one: Participant) =>
    managesDoor(platform, room, { standing: one.standing, runsRoom: runsRoom(state, one) })
  if (!present.some(mayLetIn)) return false
  if (room.audience.seats.has(attendeeIdOf(platform, participantId))) return false
  const stays = staysOf(state, participantId)
  // Somebody who has only watched has no stays. They may be away no longer than for a broken
  // connection.
  if (stays.length === 0) {
    const awayUntil = state.awayUntil[participantId]
    return awayUntil !== undefined && platform.clock.now() - awayUntil > BROKEN_LINK_MS
  }
  const ends = stays.flatMap(({ to }) => to?.at ?? [])
  if (ends.length < stays.length) return false
  const awayMs = platform.clock.now() - Math.max(...ends)
  // By then, a doctor may have the next patient's findings on stage.
  if (room.isForPatients()) return awayMs > BROKEN_LINK_MS
  const guests = present.filter(({ standing }) => !standing)
  const others = guests.length > 0 ? guests : present
  const together = others.map(({ person }) => timeTogether(stays, staysOf(state, person.participantId)))
  return awayMs > Math.max(BROKEN_LINK_MS, Math.min(...together))
}

/**
 * What has ended for somebody who is gone: the event that had let them in, or their talk, because
 * others are there by now. Null if nothing has.
 */
export function endedFor(platform: Platform, room: LiveRoom, participantId: string): 'event' | 'talk' | null {
  if (room.participantOf(participantId)) return null
  if (isEventOverForAll(platform, room)) return 'event'
  const { [participantId]: letInAt } = room.state?.letInAt ?? {}
  const isLate =
    letInAt === undefined
      ? isAwayForLong(platform, room, participantId)
      : hasMissedEntry(platform, room, letInAt)
  return isLate ? 'talk' : null
}
