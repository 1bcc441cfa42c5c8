import type { Socket } from 'socket.io'
import type { JoinPayload } from '@protocol/room/events'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import { returnToBreakout } from '../breakouts/breakoutAssignments'
import { beginNextVisit } from '../clinic/beginNextVisit'
import { noteVisitor } from '../clinic/currentVisit'
import { followAppointment } from '../clinic/followAppointment'
import { requestFor } from '../clinic/handoffs'
import { forgetFormerGuests } from '../doors/forgetAbsentGuests'
import type { LivePlatform } from '../live'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { entersAsCohost } from '../rooms/rights'
import { applyRole, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { bringEvent } from '../session/bringEvent'
import { takeSettings } from '../session/holdEvent'
import { holdMeetingOfLink, planNextEvent } from '../session/nextEvent'
import { openRoomFor } from '../session/openRoom'
import { callForGuest, callNewCompany } from '../session/sessionName'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/roomCaller'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { arrived, askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { carryDecisions } from './carryDecisions'
import { changeHost } from './changeHost'
import { clearFormerGuests } from './clearFormerGuests'
import { companyIn } from './companies'
import { endFormerPlace } from './endFormerPlace'
import { enterRoom, nameOnEntry } from './enterRoom'
import { muteOnEntry } from './forceMutes'
import { identifyEntrant } from './identifyEntrant'
import { noteKeys } from './idsOfPeople'
import { leaveRoom } from './leaveRoom'
import { personKeysOf } from './personKey'
import { attendanceOf, isIdOfAnother, recognise, wasCutOff } from './recognise'
import { removeClosedPages, removeOtherPages } from './removeOtherPages'
import { noteArrival } from './stays'
import { nextMoment } from './talks'
import { welcome } from './welcome'

/** Lets a page into the room that its grant is for. Throws `Denied` with the reason for the page. */
export function joinRoom(
  live: LivePlatform,
  socket: Socket,
  payload: JoinPayload,
): { room: LiveRoom; participant: Participant } {
  const entrant = identifyEntrant(live, socket, payload)
  const { room, grant, standing } = entrant
  // The page asks again in a moment.
  if (room.joinsTooOften(personKeysOf(grant)[0])) throw new Denied('state_unavailable')
  const { participantId } = grant
  const { appointmentId, invitee } = grant
  const link = {
    title: shortText(payload.sessionName, 200),
    eventId: shortText(payload.scheduledMeetingId, 128),
    appointmentId,
  }
  const { state: sessionBefore } = room
  const eventBefore = sessionBefore?.eventId
  if (standing) bringEvent(live, entrant, payload)
  // Whoever has a place still has come before, and begins nothing.
  else if (!room.participantOf(participantId)) holdMeetingOfLink(live, room, link)
  const state = room.state ?? openRoomFor(live, entrant, payload)
  const isNewSession = state !== sessionBefore
  const hostBefore = state.hostId
  const before = room.participantOf(participantId)
  const isVisit = room.isForPatients()
  const known = { personKeys: personKeysOf(grant), appointmentId, invitee }
  const name = nameOnEntry(state, payload, { participantId, before })
  const newcomer = { ...known, participantId, name, isHost: standing !== null }
  if (isIdOfAnother(room, { ...newcomer, name: cleanDisplayName(payload.participantName) })) {
    endFormerPlace(live, room, participantId)
    // The page asks the door again, and is told to make an id of their own.
    throw new Denied('door_changed')
  }
  const person = recognise(live, room, state, newcomer)
  const comer = { person, link, wasCutOff: wasCutOff(state, person, live.platform.clock.now()) }
  removeOtherPages(live, state, entrant, payload, person)
  const talkBefore = state.talks?.at(-1)
  const companyBefore = companyIn(state)
  const participant = enterRoom(live, entrant, payload, { before, name, person, link })
  // Hosts who were there already may not notice the new event. By `cameFor` they are asked again
  // before they end it.
  if (sessionBefore && state.eventId !== eventBefore) participant.cameFor = state.eventId ?? undefined
  // On a move, the others are told nothing. After a lost connection they must hear that the person
  // is back.
  const isMove = payload.retainRoomState === true && !!before?.socket
  // This comes first. Otherwise the end of the former connection would count as a lost connection.
  participant.socket = socket
  if (before?.socket && before.socket !== socket) retire(room, before.socket, isMove)
  // If a meeting has just begun with them, it has withdrawn the uids of people who were not there
  // yet.
  room.uidOwners.set(grant.agoraUid, participantId)
  setEntry(state.identities, participantId, grant.accountUserId)
  // What is decided about a patient who goes on by their mail holds for both devices.
  const ofOtherDevices = (invitee && state.attendance[person]?.personKeys) || []
  noteKeys(state, participantId, [...new Set([...known.personKeys, ...ofOtherDevices])])
  if (grant.signInId && grant.signInRenewals)
    setEntry(state.signInRenewals, grant.signInId, grant.signInRenewals)
  const request = requestFor(live.platform, room, participantId)
  const calledFor = request ? attendanceOf(state, request.patientId) : undefined
  const at = nextMoment(live, state)
  noteArrival(live, room, state, { ...known, person, at, participant, before, calledFor })
  if (!before) carryDecisions(room, state, participant)
  if (!state.admittedIds.includes(participantId)) state.admittedIds = [...state.admittedIds, participantId]
  if (state.letInAt) delete state.letInAt[participantId]
  forgetFormerGuests(room, state)

  const isCohost = entersAsCohost(state, participantId, participant.standing)
  if (isCohost && !state.cohostIds.includes(participantId)) state.cohostIds.push(participantId)
  applyRole(state, participant)
  if (!before && !runsRoom(state, participant)) returnToBreakout(room, participant, live.platform.clock.now())
  if (!isNewSession && state.eventId !== eventBefore)
    takeSettings({ live, room, state, participant, id: participantId })
  if (!before) muteOnEntry(state, participant)
  if (isVisit) {
    const visitBefore = companyIn(state)?.since
    for (const former of noteVisitor(live.platform, room, state, { participant, at, appointmentId }))
      leaveRoom(live, room, former, 'connection_lost')
    const visitNow = companyIn(state)?.since
    if (visitBefore !== undefined && visitBefore !== visitNow) beginNextVisit(live, room, participant)
    const isFirst = visitBefore === undefined && visitNow !== undefined
    if (isFirst) followAppointment(live, room, participant)
  }
  const beginsTalk = talkBefore?.since !== state.talks?.at(-1)?.since
  if (talkBefore && beginsTalk) clearFormerGuests(live, room)
  if (!standing) callForGuest(live, room, state, comer, companyBefore)
  else if (beginsTalk) callNewCompany(live, room, state)
  room.subscribe(participant)
  // Somebody else may have become the host, because the one before has had to make room for this guest.
  const wasMovedHere = state.hostId === participantId && hostBefore !== participantId
  if (isHostNow(room, state, participant) || wasMovedHere) changeHost(room, participant)

  // A patient's place is kept by rules of its own.
  if (!before && !standing && !isVisit) removeClosedPages(live, room, state, participantId)
  arrived(live, room, participantId)
  if (isNewSession || state.eventId !== eventBefore) askAgainForNext(live, room)
  tellHostPresence(room)
  planNextEvent(live, room)
  // The others are told nothing of a move, unless the media uid or the name has changed.
  const isSeen =
    before?.person.agoraUid === participant.person.agoraUid && before.person.name === participant.person.name
  welcome(live, room, participant, { isMove: isMove && isSeen, isNew: before === null, isNewSession })
  room.changed()
  live.peopleChanged.emit(room)
  if (participant.standing || beginsTalk)
    live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
  return { room, participant }
}

/**
 * Somebody who runs the room takes the host's empty place. The owner and the previous host take it
 * back from a stand-in.
 */
function isHostNow(room: LiveRoom, state: RoomState, participant: Participant): boolean {
  const host = room.participantOf(state.hostId)
  // Their account alone is not enough: a host may have taken the controls from them.
  if (!participant.standing || !runsRoom(state, participant) || host === participant) return false
  if (!host) return true
  if (host.standing === null && state.standsInFor === participant.person.accountUserId) return true
  return participant.standing === 'owner' && !state.isHostChosen && host.standing !== 'owner'
}

/** Ends the former connection of the same page. On a move, the page still uses it for a while. */
function retire(room: LiveRoom, socket: Socket, isMove: boolean) {
  if (isMove) return
  room.unsubscribeSocket(socket)
  socket.disconnect()
}
