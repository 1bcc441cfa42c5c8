import { isManagerRole } from '@protocol/roles'
import { clearFormerGuestsContracts } from '../../contracts/element/patientContracts'
import { endFormerGuestsShares } from '../../contracts/live/contractShareHandlers'
import { releaseSeat } from '../audience/seats'
import { freeKeptSeats } from '../breakouts/breakoutPlaces'
import { featureComment } from '../chat/featureComment'
import { forgetFormerGuests } from '../doors/forgetAbsentGuests'
import type { Live } from '../live'
import { takeQuestionsOff } from '../questions/takeQuestionsOff'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected } from '../rooms/place'
import { dropRole, roleOf } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { clearFormerSpins } from '../stage/clearFormerSpins'
import { clearFormerVotes } from '../stage/clearFormerVotes'
import { leaveRoom } from './leaveRoom'
import { guestsOfTalks, isOfFormerGuest } from './talks'

/** Whoever has left their talk and only watches from then on would hear the next one, unseen by its guest. */
function endWatchingOfFormerGuests(live: Live, room: LiveRoom, state: RoomState) {
  if (state.sessionType !== 'meeting') return
  for (const seat of room.audience.seats.values()) {
    if (!isOfFormerGuest(room, seat.id, seat.place.person.name)) continue
    room.tellOne(seat.place, 'meeting-state:ended', undefined)
    releaseSeat(live, room, seat, 'left')
  }
  forgetFormerGuests(room, state)
}

/**
 * Hosts see the next guest, or begin their webinar: what everybody in the room is shown says nothing of those who were
 * there before. Whatever hosts have put on stage themselves stays, and a signed contract is in the library.
 */
export function clearFormerGuests(live: Live, room: LiveRoom) {
  const { state } = room
  if (!state) return
  const now = live.platform.clock.now()
  for (const place of room.places.values())
    if (!place.standing && !isExpected(place, now)) leaveRoom(live, room, place, 'connection_lost')
  endWatchingOfFormerGuests(live, room, state)
  freeKeptSeats(room)
  clearFormerGuestsContracts(room)
  endFormerGuestsShares(live.platform, room)
  clearFormerVotes(live, room, state)
  clearFormerSpins(room, state)
  const featured = state.messages.find(({ id }) => id === state.featuredMessageId)
  if (featured && isOfFormerGuest(room, featured.userId, featured.userName ?? ''))
    featureComment({ live, room, state }, null)
  takeQuestionsOff(live, room, ({ askerParticipantId, askerName }) =>
    isOfFormerGuest(room, askerParticipantId ?? '', askerName),
  )
  const isOfGuest = guestsOfTalks(room)
  const isGone = (id: string) => isOfGuest(id) && !room.placeOf(id)?.socket
  // Whoever was co-host of their own talk, and comes back into the next one, is a guest there.
  if (state.sessionType === 'meeting')
    for (const id of Object.keys(state.personKeys))
      if (isGone(id) && isManagerRole(roleOf(state, id))) dropRole(state, id)
  for (const [scope, { annotation }] of Object.entries(state.stages)) {
    const theirs = annotation.strokes.filter(({ participantId: id }) => isGone(id))
    annotation.strokes = annotation.strokes.filter((stroke) => !theirs.includes(stroke))
    for (const { id: strokeId } of theirs)
      room.tell('meeting-state:annotation-erase', { strokeId, _stageScope: scope })
  }
}
