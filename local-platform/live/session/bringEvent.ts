import { canPresentRole, isManagerRole } from '@protocol/roles'
import type { JoinPayload } from '@protocol/room/events'
import { firstText, isSessionOf, sessionsIn } from '../../events/eventRecords'
import { releaseSeat } from '../audience/seats'
import type { Live } from '../live'
import { leaveRoom } from '../people/leaveRoom'
import { personKeysOf } from '../people/personKey'
import { isHost } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { shortText } from '../socket/seat'
import { becomeCall } from './beginCallAfterWebinar'
import { hasHadAudience, isOffAir, isRehearsal, plannedKindOf } from './kinds'
import { tellSession } from './tellSession'

/**
 * The scheduled session by whose link a host comes. One of another room is not held here, or its co-hosts would get the
 * recording of this meeting.
 */
export function eventOf(
  { platform }: Live,
  { id: roomId, ownerId }: LiveRoom,
  { launchScheduledMeetingId, scheduledMeetingId }: JoinPayload,
): string {
  const id = shortText(launchScheduledMeetingId || scheduledMeetingId, 128)
  const session = sessionsIn(platform).get(id)
  if (!session) return id
  const isElsewhere = firstText(session, 'room_id') !== '' && !isSessionOf(platform, session, roomId)
  return session.ownerId !== ownerId || isElsewhere ? '' : id
}

/**
 * The hosts' link says which scheduled session is held. Who comes by the link of another one, such as next week's, ends
 * neither what is on air for its audience, nor what somebody else holds.
 */
export function mayBringEvent(room: LiveRoom, state: RoomState, place: Place): boolean {
  if (!state.eventId) return true
  const isHeld = [...room.places.values()].some((other) => other !== place && runsRoom(state, other))
  return isOffAir(state) && (place.standing === 'owner' || !isHeld)
}

/** Whether guests are in a call, or watch it. Colleagues hold whatever the host has come for. */
const isWithGuests = ({ audience, places }: LiveRoom, state: RoomState): boolean =>
  audience.present().length > 0 ||
  [...places.values()].some((place) => place.socket !== null && !isHost(state, place))

/** The audience of a webinar or live stream that is over has no part in the next event: its pages wait for that one to go on. */
function sendAudienceHome(live: Live, room: LiveRoom, state: RoomState) {
  for (const seat of room.audience.seats.values()) releaseSeat(live, room, seat, 'left')
  for (const place of room.places.values()) {
    if (isHost(state, place) || canPresentRole(roleOf(state, place.person.participantId))) continue
    room.tellOne(place, 'meeting-state:ended', undefined)
    leaveRoom(live, room, place, 'left')
  }
}

/** The people of the next event don't read whose the last one was, nor that it is over, nor what its hosts have said there. */
function leaveFormerEvent(live: Live, room: LiveRoom, state: RoomState, payload: JoinPayload) {
  const isCall = state.sessionType === 'meeting'
  // A clinic's visits follow each other by rules of their own.
  const isVisit = live.rooms.find(room.id)?.record.kind === 'visit'
  if (!isCall) sendAudienceHome(live, room, state)
  if (!isCall || (!isVisit && !isWithGuests(room, state))) {
    state.sessionName = shortText(payload.sessionName, 200) || state.sessionName
    state.talks ??= [{ since: 0, personKeys: personKeysOf({ participantId: state.sessionId }) }]
  }
  if (plannedKindOf(live.platform, state.eventId) === 'meeting')
    becomeCall(room, state, state.webinarEndedAt ?? live.platform.clock.now())
  state.webinarEndedAt = null
  tellSession(room, state)
}

/** An event brings its kind along, but ends no call that guests are in: that becomes one only when it is started. */
export function bringEvent(live: Live, room: LiveRoom, state: RoomState, payload: JoinPayload) {
  const { eventId: formerId } = state
  state.eventId = eventOf(live, room, payload) || formerId
  const wasHeld = formerId !== null || state.webinarEndedAt !== null
  const isNext = wasHeld && state.eventId !== formerId
  if (isNext) leaveFormerEvent(live, room, state, payload)
  const kind = plannedKindOf(live.platform, state.eventId)
  const isAfterBroadcast = isNext && state.sessionType !== 'meeting'
  const staysAsItIs = isWithGuests(room, state) || (!isNext && hasHadAudience(state))
  if (!kind || kind === state.sessionType || (staysAsItIs && !isAfterBroadcast)) return
  state.sessionType = kind
  // Guests of the call before are its audience, and wait for its start.
  if (isRehearsal(state))
    state.admittedIds = state.admittedIds.filter((id) => isManagerRole(roleOf(state, id)))
  tellSession(room, state)
}
