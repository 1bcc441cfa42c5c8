import { type EventRecord, firstText, sessionsIn } from '../../events/eventRecords'
import { isDue, nextStartOf, titleOf } from '../../events/eventSettings'
import type { Live } from '../live'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { runsRoom } from '../rooms/roles'
import { askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { goOnAmongHosts } from './goOnWith'
import { isEventAwaited } from './heldEvent'
import { chooseKind, isOnAir, plannedKindOf } from './kinds'
import { startSession } from './runSession'

/** Whoever has left by mistake is back by then. */
const MISTAKE_MS = 20_000

/** A host who is alone in the room, and the event that they have come for while another one was held. */
function findAwaited(
  { platform }: Live,
  { state, places }: LiveRoom,
): { place: Place; next: EventRecord } | null {
  const [place, ...others] = places.values()
  const next = sessionsIn(platform).get(place?.cameFor ?? '')
  if (!state || !place?.socket || others.length > 0 || !next) return null
  // Neither whom a host has made a guest, nor who helps with the event before alone.
  if (!place.standing || place.isOfEventOnly || !runsRoom(state, place)) return null
  const isOver = ['cancelled', 'completed'].includes(firstText(next, 'status'))
  const isFree = state.eventId !== next.id && !isOnAir(state)
  return isFree && !isOver && isDue(next, platform.clock.now()) ? { place, next } : null
}

function beginAwaitedEvent(live: Live, room: LiveRoom) {
  const { platform } = live
  const { place, next } = findAwaited(live, room) ?? {}
  const record = live.rooms.find(room.id)?.record
  if (!place || !next || !room.state || !record) return
  const beginNext = () =>
    startSession(live, room, {
      eventId: next.id,
      startedBy: place.person.accountUserId ?? undefined,
      sessionName: titleOf(next),
      sessionType: chooseKind(plannedKindOf(platform, next.id), record.sessionType, null),
      hostControls: { ...controlsOfRoom(record), ...live.controlsOfEvent(next.id) },
    })
  goOnAmongHosts(live, room, [place], beginNext)
  askAgainForNext(live, room)
}

/**
 * Somebody has left. A host who came early for the next event, and found another one held, may be alone by now: theirs begins.
 * Its people would be kept outside, and nothing tells the host to open the link again.
 */
export function planAwaitedEvent(live: Live, room: LiveRoom) {
  const { clock } = live.platform
  const { next } = findAwaited(live, room) ?? {}
  // A clinic's patients come in whatever their doctor has come for.
  if (!next || !room.state || live.rooms.find(room.id)?.record.kind === 'visit') return
  // The host of the one before may only have started the computer anew.
  const startMs = isEventAwaited(live.platform, room.state) ? (nextStartOf(next, clock.now()) ?? 0) : 0
  clock.after(Math.max(MISTAKE_MS, startMs - clock.now()), () => beginAwaitedEvent(live, room))
}
