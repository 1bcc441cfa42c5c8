import { recordOf } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import type { HostControls } from '@protocol/room/records'
import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { needsRegistration, titleOf } from '../../events/eventSettings'
import { eventOfGuest, findNextSeat } from '../../events/schedule/showOfRoom'
import { hasLobbyByPreset } from '../../workspace/presets/presetRecord'
import { putOffViewer } from '../audience/seats'
import { controlsForPresent } from '../clinic/followAppointment'
import { forgetThoseGone } from '../doors/forgetAbsentGuests'
import { formerRegistrationOf } from '../doors/formerRegistration'
import { withdrawUnusedUids } from '../doors/mediaUidOwners'
import type { LivePlatform } from '../live'
import { changeHost } from '../people/changeHost'
import { companyIn } from '../people/companies'
import { changeControls } from '../people/controlHandlers'
import { countsForNext } from '../people/presence'
import { idsOf, applyNewRole } from '../people/roleHandlers'
import { beginNextTalk, guestsWithHosts, nextMoment } from '../people/talks'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import { removeEntry, setEntry } from '../rooms/entries'
import { accountNamedIn, type LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import type { RoomCaller } from '../socket/roomCaller'
import { isLetIn } from '../waiting-room/findAdmission'
import { forgetGuest } from '../waiting-room/keptGuests'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { isRehearsal } from './kinds'
import { mayHold } from './openRoom'
import { callAfterEvent } from './sessionName'
import { tellSession } from './tellSession'

/** An event comes into a session that runs already: what becomes of those who are in it. */

/**
 * Makes a guest a co-host who was left in charge of the call before the event. It is the same where
 * an event begins a session of its own. Otherwise nobody could put them out, and they could put out
 * the event's hosts. Without `next`, the host's place stays empty for the one who comes.
 */
function takeHostFromGuest(room: LiveRoom, next: Participant | null) {
  const { state } = room
  const host = room.participantOf(state?.hostId)
  if (!state || !host || host.standing) return
  state.isHostChosen = false
  changeHost(room, next)
}

/**
 * Makes the event's speakers presenters who have come before their host, as guests of a call.
 * Otherwise they would be part of the audience.
 */
function bringSpeakersOnStage(live: LivePlatform, room: LiveRoom, state: RoomState) {
  for (const participant of room.participants.values()) {
    const { participantId } = participant.person
    const seatId = formerRegistrationOf(room, participantId)
    if (!seatId || !live.isSpeaker(room, seatId) || runsRoom(state, participant)) continue
    if (state.roleAssignments[participantId]) continue
    state.roleAssignments[participantId] = 'presenter'
    const more = { role: 'presenter', sendingAllowed: true, screenShareBlocked: false, clearCohost: false }
    room.tell('meeting-state:role-changed', { ...idsOf(participant), ...more })
    applyNewRole({ room, state }, participant)
  }
}

/** Whether somebody has come by the link of one of an event's speakers. */
const isSpeakerOf = (
  live: LivePlatform,
  room: LiveRoom,
  participantId: string,
  event: EventRecord,
): boolean =>
  eventOfGuest(live.platform, room, participantId) === event.id &&
  live.isSpeaker(room, formerRegistrationOf(room, participantId) ?? '')

/** Counts people in both classes who take two after each other, and stay. */
function seatForNext({ platform }: LivePlatform, room: LiveRoom, state: RoomState, next: EventRecord) {
  for (const { person } of room.participants.values()) {
    const { participantId } = person
    const registration = findNextSeat(platform, room, participantId, next.id)
    const formerId = formerRegistrationOf(room, participantId)
    const seat = formerId && state.seats[formerId]
    if (!registration || !seat) continue
    if (!state.seats[registration.id]) setEntry(state.seats, registration.id, seat)
    removeEntry(state.seats, formerId)
  }
}

/** Whether all guests who are there, or may be back in a moment, have come for this event. */
export function isAmongItsPeople({ platform }: LivePlatform, room: LiveRoom, event: EventRecord): boolean {
  const isOfEvent = ({ person }: Participant) =>
    eventOfGuest(platform, room, person.participantId) === event.id
  const now = platform.clock.now()
  return guestsWithHosts(room, (guest) => countsForNext(guest, now)).every(isOfEvent)
}

/**
 * Sends away people who have watched what was there before. They have no seat in this event, and
 * would go on as no more than "1 watching".
 */
function putOffWatching(live: LivePlatform, room: LiveRoom, state: RoomState, event: EventRecord) {
  for (const seat of room.audience.seats.values()) {
    const isOfEvent = eventOfGuest(live.platform, room, seat.id) === event.id
    if (!seat.participant.standing && !isOfEvent) putOffViewer(live, room, state, seat)
  }
}

interface Holding {
  /** Null while the host who comes for the event has no place in the room yet. */
  host: Participant | null
  name?: string
  /** Its host has pressed "Start", so everybody who is there is its audience from now on. */
  isStarted?: boolean
}

/** The running session becomes that of an event. */
export function holdEvent(
  live: LivePlatform,
  room: LiveRoom,
  event: EventRecord,
  { host, name = titleOf(event), isStarted = false }: Holding,
) {
  const { state } = room
  if (!state) return
  const isOther = event.id !== state.eventId
  if (isOther) {
    takeHostFromGuest(room, host)
    seatForNext(live, room, state, event)
    if (needsRegistration(live.platform, event)) putOffWatching(live, room, state, event)
  }
  // The event's co-hosts get what hosts have prepared on stage, but no messages from before it.
  const eventSince = nextMoment(live, state)
  const isAfterAnother = isOther && state.eventId !== null
  Object.assign(state, { eventId: event.id, eventSince, webinarEndedAt: null })
  // Nobody who was at the event before gets a recording of this one.
  if (isAfterAnother) beginNextTalk(live, room, state)
  const isForPresent = isStarted || isAmongItsPeople(live, room, event)
  const company = companyIn(state)
  if (isOther || (company && company.eventId !== event.id))
    callAfterEvent(live, room, state, { event, name, isForPresent })
  // Guests of the call before are the event's audience now, and wait for its start. So do people
  // who were let in and are on their way.
  if (isRehearsal(state) && !isStarted) {
    state.admittedIds = state.admittedIds.filter(
      (id) => isManagerRole(roleOf(state, id)) || isSpeakerOf(live, room, id, event),
    )
    for (const entry of waitingRoomOf(room).entries.values()) if (isLetIn(entry)) forgetGuest(room, entry)
  } else if (needsRegistration(live.platform, event)) forgetThoseGone(room, state)
  bringSpeakersOnStage(live, room, state)
  tellSession(room, state)
  // In a call, guests may go on watching: their host's page has asked about that.
  if (isOther && state.sessionType !== 'meeting' && needsRegistration(live.platform, event))
    live.showIsClosed.emit(room, event)
}

/**
 * The door's setting after a call that has followed an event. Such a call has a waiting room by
 * itself, which its hosts have not planned for the next event.
 */
function doorAfterCall(live: LivePlatform, room: LiveRoom, state: RoomState): Partial<HostControls> {
  const event = sessionsIn(live.platform).get(state.eventId ?? '')
  const record = live.rooms.find(room.id)?.record
  if (!state.formerEventId || !event || !record || !isAmongItsPeople(live, room, event)) return {}
  const { waitingRoomEnabled } = controlsOfRoom(record)
  return { waitingRoomEnabled: waitingRoomEnabled || hasLobbyByPreset(live.platform.records, record) }
}

/**
 * Applies an event's settings to the running session. People who are not there yet must come by its
 * door.
 */
export function takeSettings(caller: RoomCaller) {
  const { live, room, state } = caller
  const isNew = ([name, value]: [string, unknown]) => (recordOf(state.hostControls)[name] ?? false) !== value
  const { eventId } = state
  const ofEvent = controlsForPresent(live.platform, room, eventId ?? '', live.controlsOfEvent(eventId ?? ''))
  const planned = { ...doorAfterCall(live, room, state), ...ofEvent }
  const changes = Object.entries(planned).filter(isNew)
  if (changes.length > 0) changeControls(caller, Object.fromEntries(changes))
  // If the session has only begun, other hosts may be on their way, and keep their uids.
  const hasOnlyBegun = Object.keys(state.identities).length < 2
  const event = sessionsIn(live.platform).get(state.eventId ?? '')
  const isHostComing = (id: string) => event !== null && mayHold(live, room, event, accountNamedIn(id))
  withdrawUnusedUids(room, (id) => hasOnlyBegun && isHostComing(id))
}
