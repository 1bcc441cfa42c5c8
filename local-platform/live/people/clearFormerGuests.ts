import { isManagerRole } from '@protocol/roles'
import { putOffViewer } from '../audience/seats'
import { formerPatientSince } from '../clinic/isForPatients'
import { forgetFormerGuests } from '../doors/forgetAbsentGuests'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { marksForOthers } from '../rooms/personForOthers'
import { isDoorShut, maySend } from '../rooms/rights'
import { dropRole, roleOf } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { clearForNextGuest } from '../stage/clearForNextGuest'
import { shutDoor } from './controlHandlers'
import { clearMarksOf, leaveRoom } from './leaveRoom'
import { isConnected } from './presence'
import { findPerson, personAt } from './recognise'
import { formerGuests } from './talks'

/**
 * Puts out people who have left their talk and only watch: they would hear the next one, unseen by
 * its guest. Where newcomers have to be let in, this goes for all who have watched the last talk.
 */
function endWatchingOfFormerGuests(live: LivePlatform, room: LiveRoom, state: RoomState) {
  if (state.sessionType !== 'meeting') return
  const former = formerGuests(room)
  for (const seat of room.audience.seats.values()) {
    const { standing, person } = seat.participant
    const { participantId, name } = person
    const mayStay = !isDoorShut(state) || standing !== null
    const personKeys = state.personKeys[participantId] ?? []
    const isFormer = former.has(findPerson(state, { personKeys, name }))
    if (!mayStay || isFormer) putOffViewer(live, room, state, seat)
  }
  forgetFormerGuests(room, state)
}

function tellMarks(room: LiveRoom, state: RoomState) {
  const { spotlightedParticipants } = state
  const readers = { managers: state, others: marksForOthers(state) }
  for (const to of ['managers', 'others'] as const) {
    const { raisedHands, brbParticipants } = readers[to]
    room.tell('meeting-state:raised-hands-changed', { raisedHands }, { to })
    room.tell('meeting-state:people-changed', { brbParticipants, spotlightedParticipants }, { to })
  }
}

/**
 * For hosts who see the next guest, or begin their webinar. Nobody who was there before may stay on
 * unseen, or come back as a co-host.
 */
export function clearFormerGuests(live: LivePlatform, room: LiveRoom) {
  const { state } = room
  if (!state) return
  // The next guest must neither read the name of one whose place is kept, nor be met by one who has closed the page.
  const isAfterPatient = formerPatientSince(live.platform, room) !== null
  // Presenters of a webinar go on in it.
  const isPresenter = ({ person }: Participant) =>
    state.sessionType !== 'meeting' && !isAfterPatient && maySend(state, person.participantId)
  for (const participant of room.participants.values()) {
    if (participant.standing || isConnected(participant) || isPresenter(participant)) continue
    if (isAfterPatient || participant.isPageClosed) leaveRoom(live, room, participant, 'connection_lost')
    else clearMarksOf(room, state, participant.person.participantId)
  }
  tellMarks(room, state)
  endWatchingOfFormerGuests(live, room, state)
  clearForNextGuest(live, room)
  const isMeeting = state.sessionType === 'meeting'
  // A former guest who has switched it off as co-host could walk in on the next one.
  if (isMeeting && state.hadLobby) shutDoor(live, (one) => one === room)
  if (isMeeting) state.hadLobby = undefined
  // Somebody who was co-host of their own talk is a guest when they come back into the next one, or into a webinar that
  // has begun since they left.
  const former = formerGuests(room)
  for (const id of Object.keys(state.owners)) {
    const isFormer = former.has(personAt(state, id)) && (isMeeting || !room.participantOf(id))
    if (isFormer && isManagerRole(roleOf(state, id))) dropRole(state, id)
  }
}
