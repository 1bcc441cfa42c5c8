import { leaveBreakouts } from '../breakouts/breakoutPlaces'
import { endVisitOf } from '../clinic/beginNextVisit'
import { currentHandoffOf, listPatients } from '../clinic/handoffs'
import { forgetFormerGuests, noteAbsence } from '../doors/forgetAbsentGuests'
import type { Live } from '../live'
import { planNextEvent } from '../session/nextEvent'
import { BACK_WITHIN_MS } from '../session/eventProgress'
import { isOffAir } from '../session/kinds'
import { endSession } from '../session/runSession'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { dropRole } from '../rooms/roles'
import { clearPersonFromStages } from '../stage/clearPersonFromStages'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { closeWaitingRoom } from '../waiting-room/reviewWaitingRoom'
import { noteDeparture } from './stays'
import { isOfFormerTalk } from './talks'
import { passHostOn } from './changeHost'
import { releaseSeat } from '../audience/seats'

/** How long a place is kept for somebody whose link was lost. */
const KEPT_PLACE_MS = 30_000
/** An empty room stays open for a moment: whoever reloads the page comes back into the same meeting. */
const EMPTY_ROOM_MS = 60_000

export type LeaveReason =
  | 'left'
  | 'connection_lost'
  | 'removed_by_host'
  | 'banned_by_host'
  | 'account_uid_rekey'
  | 'joined_elsewhere'

/** The link of a page broke: its place is kept for a while. */
export function loseLink(live: Live, room: LiveRoom, place: Place) {
  const { person } = place
  place.socket = null
  person.connectionState = 'disconnected'
  person.disconnectedAt = live.platform.clock.now()
  if (room.state) noteDeparture(live, room.state, place)
  const { agoraUid, participantId, connectionState, disconnectedAt } = person
  room.tell('meeting-state:participant-connection', {
    agoraUid,
    participantId,
    connectionState,
    disconnectedAt,
  })
  keepPlaceForAWhile(live, room, place)
  tellHostPresence(room)
  room.changed()
  live.peopleChanged.emit(room)
}

export function keepPlaceForAWhile(live: Live, room: LiveRoom, place: Place) {
  place.stay?.()
  place.stay = live.platform.clock.after(KEPT_PLACE_MS, () => leaveRoom(live, room, place, 'connection_lost'))
}

/**
 * Whether a patient's link was lost while others are with the doctor. Nobody knows whether these are family, so the doctor lets
 * them in again.
 */
function hasLeftPatients({ platform, rooms }: Live, room: LiveRoom, { standing, person }: Place): boolean {
  if (rooms.find(room.id)?.record.kind !== 'visit' || standing) return false
  const isSpecialist = currentHandoffOf(platform, room)?.claim?.participantId === person.participantId
  return !isSpecialist && listPatients(platform, room).length > 0
}

/** Takes somebody out of the room, and everything with them that only lasts while they are there. */
export function leaveRoom(live: Live, room: LiveRoom, place: Place, reason: LeaveReason) {
  const { state } = room
  const { agoraUid, participantId } = place.person
  const viewerSeat = room.audience.seats.get(participantId)
  if (viewerSeat) return releaseSeat(live, room, viewerSeat, reason)
  if (!state || room.places.get(agoraUid) !== place) return
  place.stay?.()
  place.stay = null
  room.places.delete(agoraUid)
  room.deafen(place)
  room.tell('meeting-state:participant-left', { agoraUid, participantId, reason })
  if (reason === 'account_uid_rekey') return

  // A lost link ended the stay when it broke, also when a night without power lies between.
  const lastSeenAt =
    (reason === 'connection_lost' && place.person.disconnectedAt) || live.platform.clock.now()
  state.lastSeenAt = Math.max(state.lastSeenAt ?? 0, lastSeenAt)
  noteDeparture(live, state, place)
  noteAbsence(state, participantId, place, reason === 'left' ? null : lastSeenAt)
  forgetFormerGuests(room, state)
  if (reason === 'connection_lost' && hasLeftPatients(live, room, place))
    state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  const isOther = (entry: { participantId?: unknown }) => entry.participantId !== participantId
  state.raisedHands = state.raisedHands.filter(isOther)
  state.spotlightedParticipants = state.spotlightedParticipants.filter(isOther)
  state.brbParticipants = state.brbParticipants.filter(isOther)
  delete state.categoryAssignments[participantId]
  clearPersonFromStages(room, state, participantId)
  leaveBreakouts(room, place, reason === 'connection_lost')
  if (participantId === state.hostId) {
    passHostOn(room, place)
    // The next guest has come while this place was kept: its person comes back as a guest.
    if (isOfFormerTalk(room, participantId)) dropRole(state, participantId)
  }
  endVisitOf(live, room, place, reason === 'connection_lost')
  live.platform.events.announce('participant.left', room.ownerId, {
    roomId: room.id,
    channel: room.key,
    sessionId: state.sessionId,
    participantId,
    agoraUid,
    name: place.person.name,
    reason,
    lastSeenAt,
  })
  tellHostPresence(room)
  room.changed()
  live.peopleChanged.emit(room)
  closeWhenEmpty(live, room, reason === 'connection_lost' && !place.isPageClosed)
  planNextEvent(live, room)
}

/**
 * An audience, here or at other places, is not sent home because the line or the computer of a host who is alone has failed.
 */
export function closeWhenEmpty(live: Live, room: LiveRoom, wasCutOff = false) {
  const { state } = room
  if (!state || room.places.size > 0) return
  const { clock } = live.platform
  const backUntil = clock.now() + (wasCutOff ? BACK_WITHIN_MS : 0)
  const isWatched = () => !isOffAir(state) && (state.isLiveStreaming || room.audience.present().length > 0)
  const lookAgain = () => {
    room.stopClosing?.()
    room.stopClosing = clock.after(EMPTY_ROOM_MS, () => {
      if (room.places.size > 0 || room.state !== state) return
      if (clock.now() < backUntil && isWatched()) return lookAgain()
      endSession(live, room)
      closeWaitingRoom(room, 'waiting-room-session-pending')
    })
  }
  lookAgain()
}
