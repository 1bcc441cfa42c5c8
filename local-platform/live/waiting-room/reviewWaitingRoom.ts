import { shutOutFormerPatients } from '../clinic/currentVisit'
import { listPatients } from '../clinic/handoffs'
import { mayExpectPatient } from '../clinic/isForPatients'
import { appointmentStartOf } from '../clinic/visitDoor'
import { describeDoor, describeEntrant } from '../doors/describeEntrant'
import { entryRefusal } from '../doors/entryRefusal'
import type { LivePlatform } from '../live'
import { isSamePerson, personKeysOf } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import { beginCallAfterEvent } from '../session/beginCallAfterEvent'
import { isEventOver, isEventOverForAll } from '../session/eventProgress'
import { isLetIn, letInAtOf } from './findAdmission'
import { personOfGuest } from './guestProofs'
import { forgetGuest } from './keptGuests'
import { calledId, type WaitingEntry } from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

/** A patient and people who come along are let in one right after the other. */
const LET_IN_TOGETHER_MS = 60_000

/**
 * Takes the admission from patients who were let in and have not come, because the doctor sees
 * another one. Otherwise their phone could wake up in that visit.
 */
function forgetMissingPatients({ platform }: LivePlatform, room: LiveRoom) {
  const { state } = room
  const before = platform.clock.now() - LET_IN_TOGETHER_MS
  for (const entry of waitingRoomOf(room).entries.values()) {
    if (!state || !isLetIn(entry) || entry.guest.isHandoffClaimant || letInAtOf(entry) > before) continue
    state.admittedIds = state.admittedIds.filter((id) => id !== entry.enteredAs)
    forgetGuest(room, entry)
  }
}

/** Once a patient is with the doctor, others who were let in before and are late must knock again. */
function reviewMissingPatients(live: LivePlatform, room: LiveRoom) {
  if (room.isForPatients() && listPatients(live.platform, room).length > 0) forgetMissingPatients(live, room)
}

/** Those who were let in just now count as missing in a moment, when another patient may be there. */
export const watchForMissingPatients = (live: LivePlatform, room: LiveRoom) =>
  live.platform.clock.after(LET_IN_TOGETHER_MS + 1000, () => reviewMissingPatients(live, room))

/** Lets a guest in. The decision is kept, so the door finds it, whichever request comes first. */
export function admitGuest(
  live: LivePlatform,
  room: LiveRoom,
  entry: WaitingEntry,
  { isByRule = false } = {},
) {
  // Somebody who is registered for a meeting that runs over comes back to it, for example on
  // another device.
  const isOfMeeting =
    room.state?.sessionType === 'meeting' &&
    room.state.eventId !== null &&
    !isEventOverForAll(live.platform, room) &&
    live.isRegistered(room, entry.proofs.registrationToken)
  if (!isOfMeeting) {
    // Somebody who has waited since the event before comes to their own event, and is counted
    // there.
    const { registrationToken } = entry.proofs
    live.beginAskedEvent(room, { registrationToken, webinarId: '', accountUserId: null }, true)
    beginCallAfterEvent(live, room, entry.appointmentId)
  }
  const { state } = room
  if (!state) return
  // A new admission takes the place of one that nobody has come in on.
  state.admittedIds = state.admittedIds.filter((id) => id !== entry.enteredAs)
  Object.assign(entry, { enteredAs: undefined, isDismissed: undefined, isLetInByRule: isByRule || undefined })
  const isPatient = !entry.guest.isHandoffClaimant && room.isForPatients()
  if (isPatient) forgetMissingPatients(live, room)
  if (isPatient) shutOutFormerPatients(live.platform, room, state)
  entry.decision = { admitted: true, eventId: live.platform.records.nextId() }
  if (isPatient) watchForMissingPatients(live, room)
  entry.guest.admissionStatus = 'joining'
  entry.socket?.emit('admission-response', entry.decision)
  room.changed()
  live.peopleChanged.emit(room)
}

/** Appointments are moved while their patients wait: the doctor reads when each one is now. */
export function followAppointments({ platform, rooms }: LivePlatform) {
  platform.events.on('record.updated', ({ data }) => {
    if (data.kind !== 'scheduled-meeting') return
    for (const waiting of rooms.all().map(waitingRoomOf))
      for (const { guest, appointmentId } of waiting.entries.values()) {
        const appointmentAt = appointmentStartOf(platform, appointmentId)
        if (guest.appointmentAt === appointmentAt) continue
        guest.appointmentAt = appointmentAt
        waiting.changed()
      }
  })
}

/** Whether somebody is registered for what the room holds now: they may have waited since the event before. */
export const isOfEvent = (live: LivePlatform, room: LiveRoom, { proofs }: WaitingEntry): boolean =>
  live.isRegistered(room, proofs.registrationToken)

/**
 * After a change at the door, lets in people who need not wait any more. If it is shut again,
 * people who were let in by rule lose that, unless they have come.
 */
export function reviewWaitingRoom(live: LivePlatform, room: LiveRoom) {
  const waiting = waitingRoomOf(room)
  const { state } = room
  if (!state || waiting.entries.size === 0) return
  // People who are registered for an event that is over are not expected any more. Those of a class
  // that has not begun would walk in on a doctor's patient.
  const autoAdmitRegistered =
    state.hostControls.autoAdmitRegistered &&
    !isEventOver(live.platform, room) &&
    !mayExpectPatient(live.platform, room)
  const door = describeDoor(live, room)
  let hasChanged = false
  for (const [odId, entry] of waiting.entries) {
    const { guest, decision, isLetInByRule, enteredAs } = entry
    const isOnTheWay = decision?.admitted === true && isLetInByRule === true && !enteredAs
    if ((decision && !isOnTheWay) || guest.requiresHostDecision) continue
    const person = { ...personOfGuest(live.platform, calledId(entry), entry.proofs), standing: null }
    // Anybody can wait under the id of somebody who is inside. So what the room knows of that
    // person does not count here.
    const ofNobodyInside = { isManager: false, isAdmitted: false, mayKnock: false, isIdentityInUse: false }
    const facts = { ...describeEntrant(live, room, person), ...ofNobodyInside, knowsPassword: true }
    const refusal = entryRefusal(facts, door)
    const isRegistered =
      refusal === 'WAITING_ROOM_REQUIRED' && autoAdmitRegistered && isOfEvent(live, room, entry)
    const isAdmitted = !refusal || isRegistered
    if (isAdmitted && !isOnTheWay) admitGuest(live, room, entry, { isByRule: true })
    else if (!isAdmitted && isOnTheWay) waiting.entries.delete(odId)
    else continue
    hasChanged = true
  }
  if (hasChanged) waiting.changed()
}

/**
 * The next event has begun without a waiting room. People who are registered for it, and have
 * waited since the one before, ask the door again. Nobody knows for whom the others have come, so a
 * host decides.
 */
export function askAgainForNext(live: LivePlatform, room: LiveRoom) {
  const waiting = waitingRoomOf(room)
  for (const entry of waiting.entries.values()) entry.guest.isRegistered = isOfEvent(live, room, entry)
  if (describeDoor(live, room).hasWaitingRoom) return
  const theirs = [...waiting.entries].filter(
    ([, { decision, guest }]) => !decision && !guest.requiresHostDecision && guest.isRegistered,
  )
  for (const [odId, { socket }] of theirs) {
    socket?.emit('waiting-room-session-pending', { meetingId: room.key })
    waiting.entries.delete(odId)
  }
  if (theirs.length > 0) waiting.changed()
}

/** The guest is in the room now: the list is done with them. */
export function arrived(live: LivePlatform, room: LiveRoom, participantId: string) {
  const { platform } = live
  const waiting = waitingRoomOf(room)
  const keys = room.state?.personKeys[participantId]
  for (const [odId, entry] of waiting.entries) {
    const isNamesake = !entry.enteredAs && calledId(entry) === participantId
    const isThem = () =>
      isSamePerson(keys, personKeysOf(personOfGuest(platform, participantId, entry.proofs)))
    if (entry.enteredAs !== participantId && !(isNamesake && isThem())) continue
    waiting.entries.delete(odId)
    waiting.changed()
  }
  reviewMissingPatients(live, room)
}

/** Nobody will be let in any more: the guests leave, or wait for the next session. */
export function closeWaitingRoom(
  room: LiveRoom,
  notice: 'waiting-room-closed' | 'waiting-room-session-pending',
) {
  const waiting = waitingRoomOf(room)
  for (const { socket, decision, guest } of waiting.entries.values()) {
    // Somebody who is early for an appointment of their own waits on when this one ends.
    const told = guest.requiresHostDecision ? 'waiting-room-session-pending' : notice
    if (!decision) socket?.emit(told, { meetingId: room.key })
  }
  waiting.entries.clear()
  waiting.asleep.clear()
  waiting.changed()
}
