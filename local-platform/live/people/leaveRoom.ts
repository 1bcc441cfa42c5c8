import { releaseSeat } from '../audience/seats'
import { leaveBreakouts } from '../breakouts/breakoutAssignments'
import { endVisitOf } from '../clinic/beginNextVisit'
import { currentHandoffOf, listPatients } from '../clinic/handoffs'
import { forgetFormerGuests, noteAbsence } from '../doors/forgetAbsentGuests'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { dropRole } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { isOffAir } from '../session/kinds'
import { planNextEvent } from '../session/nextEvent'
import { endSession } from '../session/runSession'
import { clearPersonFromStages } from '../stage/clearPersonFromStages'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { closeWaitingRoom } from '../waiting-room/reviewWaitingRoom'
import { passHostOn } from './changeHost'
import { KEPT_PLACE_MS } from './presence'
import { BACK_WITHIN_MS } from './recognise'
import { noteDeparture } from './stays'
import { isOfFormerTalk } from './talks'

/**
 * An empty room stays open for a moment, so that people who reload the page come back into the same
 * meeting.
 */
const EMPTY_ROOM_MS = 60_000

type LeaveReason =
  | 'left'
  | 'connection_lost'
  | 'removed_by_host'
  | 'banned_by_host'
  | 'account_uid_rekey'
  | 'joined_elsewhere'

/** The connection of a page broke: its place is kept for a while. */
export function loseLink(live: LivePlatform, room: LiveRoom, participant: Participant) {
  const { person } = participant
  // A page that moves has two connections. Nobody may go on reading by the other one, unseen.
  room.unsubscribe(participant)
  participant.socket = null
  person.connectionState = 'disconnected'
  person.disconnectedAt = live.platform.clock.now()
  if (room.state) noteDeparture(live, room, room.state, participant)
  const { agoraUid, participantId, connectionState, disconnectedAt } = person
  room.tell('meeting-state:participant-connection', {
    agoraUid,
    participantId,
    connectionState,
    disconnectedAt,
  })
  awaitReturn(live, room, participant)
  tellHostPresence(room)
  room.changed()
  live.peopleChanged.emit(room)
}

export function awaitReturn(live: LivePlatform, room: LiveRoom, participant: Participant) {
  participant.cancelDeparture?.()
  participant.cancelDeparture = live.platform.clock.after(KEPT_PLACE_MS, () =>
    leaveRoom(live, room, participant, 'connection_lost'),
  )
}

/**
 * Whether a patient's connection was lost while others are with the doctor. Nobody knows whether
 * these are family, so the doctor lets them in again.
 */
function hasLeftPatients(
  { platform }: LivePlatform,
  room: LiveRoom,
  { standing, person }: Participant,
): boolean {
  if (!room.isForPatients() || standing) return false
  const isSpecialist = currentHandoffOf(platform, room)?.claim?.participantId === person.participantId
  return !isSpecialist && listPatients(platform, room).length > 0
}

/** Clears what names somebody in the room's lists and on its stages, such as their raised hand. */
export function clearMarksOf(room: LiveRoom, state: RoomState, participantId: string) {
  const isOther = (entry: { participantId?: unknown }) => entry.participantId !== participantId
  state.raisedHands = state.raisedHands.filter(isOther)
  state.spotlightedParticipants = state.spotlightedParticipants.filter(isOther)
  state.brbParticipants = state.brbParticipants.filter(isOther)
  delete state.categoryAssignments[participantId]
  clearPersonFromStages(room, state, participantId)
}

/** Takes somebody out of the room, and everything with them that only lasts while they are there. */
export function leaveRoom(live: LivePlatform, room: LiveRoom, participant: Participant, reason: LeaveReason) {
  const { state } = room
  const { agoraUid, participantId } = participant.person
  const viewerSeat = room.audience.seats.get(participantId)
  if (viewerSeat) return releaseSeat(live, room, viewerSeat, reason)
  if (!state || room.participants.get(agoraUid) !== participant) return
  participant.cancelDeparture?.()
  participant.cancelDeparture = null
  room.participants.delete(agoraUid)
  room.unsubscribe(participant)
  room.tell('meeting-state:participant-left', { agoraUid, participantId, reason })
  if (reason === 'account_uid_rekey') return

  // After a lost connection, the stay ended when it broke, even if the platform was down for a
  // night since.
  const lastSeenAt =
    (reason === 'connection_lost' && participant.person.disconnectedAt) || live.platform.clock.now()
  state.lastSeenAt = Math.max(state.lastSeenAt ?? 0, lastSeenAt)
  noteDeparture(live, room, state, participant)
  noteAbsence(state, participantId, participant, reason === 'left' ? null : lastSeenAt)
  forgetFormerGuests(room, state)
  if (reason === 'connection_lost' && hasLeftPatients(live, room, participant))
    state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  clearMarksOf(room, state, participantId)
  leaveBreakouts(room, participant, reason === 'connection_lost')
  if (participantId === state.hostId) {
    passHostOn(room, participant)
    // The next guest has come while this place was kept. So this person comes back as a guest.
    if (isOfFormerTalk(room, participantId)) dropRole(state, participantId)
  }
  endVisitOf(live, room, participant)
  live.platform.events.announce('participant.left', room.ownerId, {
    roomId: room.id,
    channel: room.key,
    sessionId: state.sessionId,
    participantId,
    agoraUid,
    name: participant.person.name,
    reason,
    lastSeenAt,
    isPageClosed: participant.isPageClosed,
  })
  // Whoever was cut off may be back, for example from a tunnel, and goes on.
  const wasCutOff = reason === 'connection_lost' && !participant.isPageClosed
  if (!participant.standing && reason !== 'joined_elsewhere' && !wasCutOff)
    live.guestLeft.emit(room, participant)
  tellHostPresence(room)
  room.changed()
  live.peopleChanged.emit(room)
  closeWhenEmpty(live, room, wasCutOff)
  planNextEvent(live, room)
}

/**
 * Ends the session of a room that stays empty. If the last host was cut off, people who watch, here
 * or on other platforms, wait longer for them.
 */
export function closeWhenEmpty(live: LivePlatform, room: LiveRoom, wasCutOff = false) {
  const { state } = room
  if (!state || room.participants.size > 0) return
  const { clock } = live.platform
  const backUntil = clock.now() + (wasCutOff ? BACK_WITHIN_MS : 0)
  const isWatched = () => !isOffAir(state) && (state.isLiveStreaming || room.audience.present().length > 0)
  const lookAgain = () => {
    room.stopClosing?.()
    room.stopClosing = clock.after(EMPTY_ROOM_MS, () => {
      if (room.participants.size > 0 || room.state !== state) return
      if (clock.now() < backUntil && isWatched()) return lookAgain()
      endSession(live, room)
      closeWaitingRoom(room, 'waiting-room-session-pending')
    })
  }
  lookAgain()
}
