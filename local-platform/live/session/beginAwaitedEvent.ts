import { type EventRecord, firstText, sessionsIn } from '../../events/eventRecords'
import { isDue, nextStartOf, titleOf } from '../../events/eventSettings'
import type { Live } from '../live'
import { isBetweenGuests } from '../people/talks'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { goOnAmongHosts } from './goOnWith'
import { isEventAwaited } from './heldEvent'
import { chooseKind, hasHadAudience, isOnAir, plannedKindOf } from './kinds'
import { startSession } from './runSession'

/** Whoever has left by mistake is back by then. */
const MISTAKE_MS = 20_000

/** Whether nobody is in the room but hosts who run it for any event, and who are not in a meeting of their own. */
function areHostsFree(room: LiveRoom, state: RoomState): boolean {
  const places = [...room.places.values()]
  // Neither whom a host has made a guest, nor who helps with the event before alone.
  const runsNext = (place: Place) => place.standing && !place.isOfEventOnly && runsRoom(state, place)
  return places.every(runsNext) && (places.length === 1 || isBetweenGuests(room) || hasHadAudience(state))
}

/** The event for which a host has come while another one was held, once it can begin. */
function findAwaited({ platform }: Live, room: LiveRoom): { place: Place; next: EventRecord } | null {
  const { state, places } = room
  if (!state || !areHostsFree(room, state)) return null
  for (const place of places.values()) {
    const next = sessionsIn(platform).get(place.cameFor ?? '')
    if (!next || !place.socket || state.eventId === next.id) continue
    const isOver = ['cancelled', 'completed'].includes(firstText(next, 'status'))
    if (!isOver && isDue(next, platform.clock.now())) return { place, next }
  }
  return null
}

function beginAwaitedEvent(live: Live, room: LiveRoom) {
  const { platform } = live
  const { place, next } = findAwaited(live, room) ?? {}
  const record = live.rooms.find(room.id)?.record
  // A page takes a moment to stop the stream of a webinar that has ended.
  if (!place || !next || !room.state || !record || isOnAir(room.state)) return
  const beginNext = () =>
    startSession(live, room, {
      eventId: next.id,
      startedBy: place.person.accountUserId ?? undefined,
      sessionName: titleOf(next),
      sessionType: chooseKind(plannedKindOf(platform, next.id), record.sessionType, null),
      hostControls: { ...controlsOfRoom(record), ...live.controlsOfEvent(next.id) },
    })
  const staying = [...room.places.values()].filter(({ socket }) => socket !== null)
  goOnAmongHosts(live, room, staying, beginNext)
  askAgainForNext(live, room)
}

/**
 * Somebody has left, or a webinar has ended. A host may have come early for the next event, and found another one held: theirs begins once the guests
 * of that one have gone. Its people would be kept outside, and nothing tells the host to open the link again.
 */
export function planAwaitedEvent(live: Live, room: LiveRoom) {
  const { clock } = live.platform
  const { next } = findAwaited(live, room) ?? {}
  // A clinic's patients come in whatever their doctor has come for.
  if (!next || !room.state || live.rooms.find(room.id)?.record.kind === 'visit') return
  // Until then its time is the other's, whose host is still there, or may only have started the computer anew.
  const isOthers = room.places.size > 1 || isEventAwaited(live.platform, room.state)
  const startMs = isOthers ? (nextStartOf(next, clock.now()) ?? 0) : 0
  clock.after(Math.max(MISTAKE_MS, startMs - clock.now()), () => beginAwaitedEvent(live, room))
}
