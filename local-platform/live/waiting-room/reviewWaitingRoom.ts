import { describeDoor, describeEntrant } from '../doors/describeEntrant'
import { entryRefusal } from '../doors/entryRefusal'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { WaitingEntry } from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

/** Lets a guest in: the door finds the decision again, whichever request comes first. */
export function admitGuest(live: Live, room: LiveRoom, entry: WaitingEntry) {
  const { state } = room
  const { odId } = entry.guest
  if (!state) return
  // A new admission takes the place of one that nobody has come in on.
  state.admittedIds = state.admittedIds.filter((id) => id !== entry.enteredAs)
  entry.enteredAs = undefined
  if (!state.admittedIds.includes(odId)) state.admittedIds.push(odId)
  entry.decision = { admitted: true, eventId: live.platform.records.nextId() }
  entry.guest.admissionStatus = 'joining'
  entry.socket?.emit('admission-response', entry.decision)
  room.changed()
  live.peopleChanged.emit(room)
}

/** After a change at the door: whoever need not wait any more comes in. */
export function reviewWaitingRoom(live: Live, room: LiveRoom) {
  const waiting = waitingRoomOf(room)
  const { state } = room
  if (!state || waiting.entries.size === 0) return
  const { autoAdmitRegistered } = state.hostControls
  let hasChanged = false
  for (const entry of waiting.entries.values()) {
    if (entry.decision) continue
    const person = { participantId: entry.guest.odId, accountUserId: null, standing: null }
    const facts = { ...describeEntrant(live, room, person), isIdentityInUse: false, knowsPassword: true }
    const isFree = entryRefusal(facts, describeDoor(room)) === null
    if (!isFree && !(autoAdmitRegistered && entry.guest.isRegistered)) continue
    admitGuest(live, room, entry)
    hasChanged = true
  }
  if (hasChanged) waiting.changed('changed')
}

/** The guest is in the room now: the list is done with them. */
export function arrived(room: LiveRoom, participantId: string) {
  const waiting = waitingRoomOf(room)
  for (const [odId, { enteredAs }] of waiting.entries) {
    if (odId !== participantId && enteredAs !== participantId) continue
    waiting.entries.delete(odId)
    waiting.changed('left')
  }
}

/** Nobody will be let in any more: the guests leave, or wait for the next session. */
export function closeWaitingRoom(
  room: LiveRoom,
  notice: 'waiting-room-closed' | 'waiting-room-session-pending',
) {
  const waiting = waitingRoomOf(room)
  for (const { socket, decision } of waiting.entries.values()) {
    if (!decision) socket?.emit(notice, { meetingId: room.key })
  }
  waiting.entries.clear()
  waiting.changed('changed')
}
