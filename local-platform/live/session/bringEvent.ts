import { canPresentRole, isManagerRole } from '@protocol/roles'
import { recordOf } from '@protocol/fields'
import type { JoinPayload } from '@protocol/room/events'
import { DEFAULT_HOST_CONTROLS, type HostControlChanges } from '@protocol/room/records'
import { firstText, isSessionOf, sessionsIn } from '../../events/eventRecords'
import { releaseSeat } from '../audience/seats'
import { tellMessage } from '../chat/chatHandlers'
import { featureComment } from '../chat/featureComment'
import { withdrawUnusedUids } from '../doors/mediaUidOwners'
import type { Live } from '../live'
import { changeControls } from '../people/controlHandlers'
import { leaveRoom } from '../people/leaveRoom'
import { personKeysOf } from '../people/personKey'
import { isHost } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { dropRole, roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { type Seat, shortText } from '../socket/seat'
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

/** A clinic's visits follow each other by rules of their own. */
const isVisit = ({ rooms }: Live, { id }: LiveRoom): boolean => rooms.find(id)?.record.kind === 'visit'

/** What was pinned and put on stage was for everybody who came to the last event. */
function unpinComments(live: Live, room: LiveRoom, state: RoomState) {
  featureComment({ live, room, state }, null)
  for (const before of state.messages.filter(({ isPinned }) => isPinned)) {
    const message = { ...before, isPinned: false, revision: (before.revision ?? 0) + 1 }
    state.messages = state.messages.map((one) => (one === before ? message : one))
    tellMessage(room, message, 'meeting-state:message-updated', before)
  }
}

/** The people of the next event don't read whose the last one was, nor that it is over, nor what its hosts have said there. */
function leaveFormerEvent(live: Live, room: LiveRoom, state: RoomState, payload: JoinPayload) {
  const isCall = state.sessionType === 'meeting'
  if (!isCall) sendAudienceHome(live, room, state)
  if (!isCall || (!isVisit(live, room) && !isWithGuests(room, state))) {
    state.sessionName = shortText(payload.sessionName, 200) || state.sessionName
    state.talks ??= [{ since: 0, personKeys: personKeysOf({ participantId: state.sessionId }) }]
    // Whoever was let in to that one, or helped to run it, comes to this one by its own door.
    const isThere = (id: string) => !!room.placeOf(id)?.socket
    for (const id of Object.keys(state.personKeys))
      if (!isThere(id) && isManagerRole(roleOf(state, id))) dropRole(state, id)
    state.admittedIds = state.admittedIds.filter(isThere)
    unpinComments(live, room, state)
    live.nextEventBegins.emit(room)
  }
  if (plannedKindOf(live.platform, state.eventId) === 'meeting')
    becomeCall(room, state, state.webinarEndedAt ?? live.platform.clock.now())
  state.webinarEndedAt = null
  tellSession(room, state)
}

/** Settings of an event hold for it alone: what no host can switch ends with it, and so does its lock. */
function takeSettings(seat: Seat, formerId: string | null) {
  const { live, room, state } = seat
  const ended = Object.keys(live.controlsOfEvent(formerId ?? '')).filter(
    (name) => !(name in DEFAULT_HOST_CONTROLS),
  )
  const isLockOver = formerId !== null && !isVisit(live, room) && !isWithGuests(room, state)
  const wanted: HostControlChanges = {
    ...(isLockOver && { meetingLocked: false }),
    ...Object.fromEntries(ended.map((name) => [name, false])),
    ...live.controlsOfEvent(state.eventId ?? ''),
  }
  const isNew = ([name, value]: [string, unknown]) => (recordOf(state.hostControls)[name] ?? false) !== value
  const changes = Object.fromEntries(Object.entries(wanted).filter(isNew))
  if (Object.keys(changes).length > 0) changeControls(seat, changes)
}

/** An event brings its settings and its kind along, but ends no call that guests are in: that becomes one only when it is started. */
export function bringEvent(seat: Seat, payload: JoinPayload) {
  const { live, room, state } = seat
  const { eventId: formerId } = state
  state.eventId = eventOf(live, room, payload) || formerId
  const wasHeld = formerId !== null || state.webinarEndedAt !== null
  const isNext = wasHeld && state.eventId !== formerId
  if (isNext) leaveFormerEvent(live, room, state, payload)
  if (state.eventId !== formerId) {
    takeSettings(seat, formerId)
    // In a session that has only begun, other hosts may be on their way.
    if (Object.keys(state.identities).length > 1) withdrawUnusedUids(room)
  }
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
