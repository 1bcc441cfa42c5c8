import { listOf } from '@protocol/fields'
import type { JoinPayload } from '@protocol/room/events'
import type { Socket } from 'socket.io'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration, titleOf } from '../../events/eventSettings'
import { isAfterSession } from '../../events/isAfterSession'
import { returnToBreakout } from '../breakouts/breakoutPlaces'
import { beginNextVisit, callAfterRoom } from '../clinic/beginNextVisit'
import { earlierSelves, noteVisitor } from '../clinic/currentVisit'
import { patientOf } from '../clinic/handoffs'
import { forgetFormerGuests } from '../doors/forgetAbsentGuests'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { entersAsCohost } from '../rooms/rights'
import { applyRole, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { bringEvent } from '../session/bringEvent'
import { takeSettings } from '../session/holdEvent'
import { holdMeetingCalled, planNextEvent } from '../session/nextEvent'
import { openRoomFor } from '../session/openRoom'
import { tellSession } from '../session/tellSession'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/seat'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { arrived, askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { carryDecisions } from './carryDecisions'
import { changeHost } from './changeHost'
import { clearFormerGuests } from './clearFormerGuests'
import { muteOnEntry } from './forceMutes'
import { identifyEntrant } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'
import { isSamePerson, personKeysOf } from './personKey'
import { removeOtherPages } from './removeOtherPages'
import { noteArrival } from './stays'
import { takePlace } from './takePlace'
import { welcome } from './welcome'

/** Lets a page into the room that its grant is for. Throws `Denied` with the reason for the page. */
export function joinRoom(live: Live, socket: Socket, payload: JoinPayload): { room: LiveRoom; place: Place } {
  const entrant = identifyEntrant(live, socket, payload)
  const { room, grant, standing } = entrant
  // The page asks again in a moment.
  if (room.joinsTooOften(personKeysOf(grant)[0])) throw new Denied('state_unavailable')
  const { participantId } = grant
  const { state: sessionBefore } = room
  const eventBefore = sessionBefore?.eventId
  if (standing) bringEvent(live, entrant, payload)
  else holdMeetingCalled(live, room, shortText(payload.sessionName, 200))
  const state = room.state ?? openRoomFor(live, entrant, payload)
  const isNewSession = state !== sessionBefore
  const hostBefore = state.hostId
  removeOtherPages(live, state, entrant, payload)

  const before = room.placeOf(participantId)
  const talkBefore = state.talks?.at(-1)
  const place = takePlace(live, entrant, payload, before)
  // Whoever was there already may not notice that it has become another session.
  if (sessionBefore && state.eventId !== eventBefore) place.cameFor = state.eventId ?? undefined
  // Whose link was lost before is back: the others must not go on seeing them as gone.
  const isMove = payload.retainRoomState === true && !!before?.socket
  // First, or the end of the former connection would count as a lost link.
  place.socket = socket
  if (before?.socket && before.socket !== socket) retire(room, before.socket, isMove)
  // The meeting that begins with them has just withdrawn what was given to people who are not there.
  room.uidOwners.set(grant.agoraUid, participantId)
  state.identities[participantId] = grant.accountUserId
  state.personKeys[participantId] = personKeysOf(grant)
  if (grant.signInId && grant.signInRenewals)
    state.signInRenewals = { ...state.signInRenewals, [grant.signInId]: grant.signInRenewals }
  const isVisit = live.rooms.find(room.id)?.record.kind === 'visit'
  if (!before) carryDecisions(room, state, place)
  const { appointmentId } = grant
  const mayBe = isVisit
    ? earlierSelves(room, place, { before, appointmentId, now: live.platform.clock.now() })
    : () => true
  const calledFor = patientOf(live.platform, room, participantId)
  noteArrival(live, room, state, { place, before, calledFor, mayBe })
  if (!state.admittedIds.includes(participantId)) state.admittedIds.push(participantId)
  if (state.letInAt) delete state.letInAt[participantId]
  forgetFormerGuests(room, state)

  const isCohost = entersAsCohost(state, participantId, place.standing)
  if (isCohost && !state.cohostIds.includes(participantId)) state.cohostIds.push(participantId)
  applyRole(state, place)
  if (!before && !runsRoom(state, place)) returnToBreakout(room, place, live.platform.clock.now())
  if (!isNewSession && state.eventId !== eventBefore)
    takeSettings({ live, room, state, place, id: participantId })
  if (!before) muteOnEntry(state, place)
  if (isVisit) {
    const visitBefore = state.currentVisit?.since
    for (const former of noteVisitor(live.platform, room, state, { place, appointmentId, mayBe }))
      leaveRoom(live, room, former, 'connection_lost')
    const visitNow = state.currentVisit?.since
    if (visitBefore !== undefined && visitBefore !== visitNow) beginNextVisit(live, room, place)
    // The patient for whom the doctor has opened the room may not have come.
    const isFirst = visitBefore === undefined && visitNow !== undefined
    if (isFirst && state.eventId && state.eventId !== appointmentId) callAfterRoom(live, room)
  }
  const beginsTalk = talkBefore?.since !== state.talks?.at(-1)?.since
  if (talkBefore && beginsTalk) clearFormerGuests(live, room)
  const isNextGuest =
    !standing &&
    (talkBefore
      ? beginsTalk || !isSamePerson(talkBefore.personKeys, personKeysOf(grant))
      : beginsTalk && isOfOtherLink(live, room, payload))
  const nextName = (beginsTalk ? nameAfterEvent(live, room, state) : null) ?? state.nextSessionName
  if (isNextGuest && nextName) {
    Object.assign(state, { sessionName: nextName, nextSessionName: undefined })
    tellSession(room, state)
  }
  room.listen(place)
  // Somebody else may have become the host, because the one before has had to make room for this guest.
  const wasMovedHere = state.hostId === participantId && hostBefore !== participantId
  if (isHostNow(room, state, place) || wasMovedHere) changeHost(room, place)

  arrived(live, room, participantId)
  if (isNewSession || state.eventId !== eventBefore) askAgainForNext(live, room)
  tellHostPresence(room)
  planNextEvent(live, room)
  // Under another media uid, the others have just seen them leave, and a new name they would read in the chat alone.
  const isSeen = before?.person.agoraUid === place.person.agoraUid && before.person.name === place.person.name
  welcome(live, room, place, { isMove: isMove && isSeen, isNew: before === null, isNewSession })
  room.changed()
  live.peopleChanged.emit(room)
  if (place.standing || beginsTalk)
    live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
  return { room, place }
}

/** Whoever was planned for may not have come: the next client's page names what their own link was for. */
function isOfOtherLink({ platform, rooms }: Live, room: LiveRoom, { sessionName }: JoinPayload): boolean {
  const event = sessionsIn(platform).get(room.state?.eventId ?? '')
  const linkedTo = shortText(sessionName, 200)
  const ofNobodyElse = ['', event && shortText(titleOf(event), 200), rooms.find(room.id)?.record.name]
  return event !== null && !ofNobodyElse.includes(linkedTo)
}

/** An event may name its guest. Who comes to its hosts once it is over is another one. */
export function nameAfterEvent({ platform, rooms }: Live, room: LiveRoom, state: RoomState): string | null {
  const event = sessionsIn(platform).get(state.eventId ?? '')
  if (!event) return null
  // What was planned with one client alone is called after them, however soon they are gone.
  const isForOne = listOf(event.invitees).length === 1 && !needsRegistration(platform, event)
  const isTheirs = isForOne || isAfterSession(room, event, platform.clock.now())
  return (isTheirs && rooms.find(room.id)?.record.name) || null
}

/** Whoever runs the room takes the host's empty place; the owner and the host before take it back from a stand-in. */
function isHostNow(room: LiveRoom, state: RoomState, place: Place): boolean {
  const host = room.placeOf(state.hostId)
  // Their account alone is not enough: a host may have taken the controls from them.
  if (!place.standing || !runsRoom(state, place) || host === place) return false
  const isBack = host?.standing === null && state.standsInFor === place.person.accountUserId
  return !host || isBack || (place.standing === 'owner' && !state.isHostChosen && host.standing !== 'owner')
}

/** The connection before this one of the same page. On a move it serves until the page is done with it. */
function retire(room: LiveRoom, socket: Socket, isMove: boolean) {
  if (isMove) return
  room.deafenConnection(socket)
  socket.disconnect()
}
