import { isDeserted, listRemovals, type PersonAtDoor } from '../doors/describeEntrant'
import type { LivePlatform } from '../live'
import { countsForNext } from '../people/presence'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { endSession } from './runSession'

/**
 * A meeting that all have left stays for a moment, for pages that are reloaded or get their
 * connection back. A host who presses Join meanwhile begins the next one: whoever comes to that
 * gets nothing of the last.
 */
export function endDesertedMeeting(live: LivePlatform, room: LiveRoom, host: PersonAtDoor) {
  if (!isDeserted(room)) return
  // After a restart, or when a network has failed, the host may be the first who is back.
  const isOther = ({ person }: Participant) => person.accountUserId !== host.accountUserId
  const now = live.platform.clock.now()
  if ([...room.participants.values()].some((one) => isOther(one) && countsForNext(one, now))) return
  // Somebody who was put out must not get rid of that by coming back to the empty room.
  if (listRemovals(live, room, host).length > 0) return
  endForNext(live, room)
}

/** Ends the session for all but those who stay; who is early for the next one waits on. */
export function endForNext(live: LivePlatform, room: LiveRoom, staying: readonly Participant[] = []) {
  endSession(live, room, null, staying)
  const { entries } = waitingRoomOf(room)
  for (const [id, { decision }] of entries) if (decision) entries.delete(id)
}
