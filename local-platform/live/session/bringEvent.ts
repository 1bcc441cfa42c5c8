import { recordOf, textOf } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import type { JoinPayload } from '@protocol/room/events'
import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { isDue, needsRegistration, titleOf } from '../../events/eventSettings'
import { forgetThoseGone } from '../doors/forgetAbsentGuests'
import { withdrawUnusedUids } from '../doors/mediaUidOwners'
import type { Live } from '../live'
import { changeControls } from '../people/controlHandlers'
import type { Entrant } from '../people/identifyEntrant'
import { isBetweenGuests, isHost, nextMoment } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Place } from '../rooms/place'
import { isAccountDemoted } from '../rooms/rights'
import { roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { type Seat, shortText } from '../socket/seat'
import { isLetIn } from '../waiting-room/findAdmission'
import { forgetGuest } from '../waiting-room/keptGuests'
import { askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { goOnWith } from './goOnWith'
import { isEventAwaited } from './heldEvent'
import { eventOf, mayHold, openRoom } from './openRoom'
import { hasHadAudience, isOnAir, isRehearsal, plannedKindOf } from './kinds'
import { tellSession } from './tellSession'

/** Whether guests are in a call, or watch it. Colleagues hold whatever the host has come for. */
function isWithGuests(live: Live, { room, grant }: Entrant, state: RoomState): boolean {
  const places = [...room.places.values()]
  const isOwn = ({ person }: Place) => person.accountUserId === grant.accountUserId
  const isWatched = [...room.audience.seats.values()].some(({ place }) => place.socket !== null)
  if (isWatched && state.sessionType === 'meeting') return true
  // A clinic's visits follow each other by rules of their own.
  if (live.rooms.find(room.id)?.record.kind === 'visit') return !places.every(isOwn)
  // After a restart, or when a network has failed, the host may be the first who is back.
  const wasCutOff = places.some((place) => isOwn(place) && !place.socket && !place.isPageClosed)
  const now = live.platform.clock.now()
  const isThere = (place: Place) => place.socket !== null || (wasCutOff && isExpected(place, now))
  return state.sessionType === 'meeting' && places.some((place) => !isHost(state, place) && isThere(place))
}

/** Whether no guest is there, nor may be back in a moment. */
function areGuestsGone({ platform }: Live, room: LiveRoom, state: RoomState): boolean {
  const now = platform.clock.now()
  return [...room.places.values()].every((place) => isHost(state, place) || !isExpected(place, now))
}

/**
 * What is on air for its audience, or held by somebody else, is not ended by the link of another event, such as next week's.
 * Once its guests have left, colleagues go on with the one whose people come now, and the owner with any.
 */
function isHeld(live: Live, entrant: Entrant, state: RoomState, next: EventRecord): boolean {
  const { room, grant, standing } = entrant
  const isOwn = ({ person }: Place) => person.accountUserId === grant.accountUserId
  const isOthers = (place: Place) => !isOwn(place) && runsRoom(state, place)
  const now = live.platform.clock.now()
  const places = [...room.places.values()]
  // An audience may still wait for the host of an earlier webinar, who has closed laptop or tab instead of ending it.
  if (isOnAir(state)) return places.some((place) => isExpected(place, now)) || !isDue(next, now)
  if (!places.some(isOthers)) return false
  const isCall = isWithGuests(live, entrant, state) || !areGuestsGone(live, room, state)
  // The next client must not walk in on a colleague's because the owner is early. Who is in that call knows who is there.
  if (standing === 'owner') return isCall && !places.some(isOwn)
  return isCall || isEventAwaited(live.platform, state) || !isDue(next, now)
}

/** Begins a session of its own for the next event, with those of the hosts who are there and are its hosts, too. */
function leaveFormerEvent(live: Live, entrant: Entrant, payload: JoinPayload, next: EventRecord) {
  const { room, grant } = entrant
  const { state } = room
  if (!state) return
  const isHostOfNext = (userId: string | null | undefined) => mayHold(live, room, next, userId)
  const staysOn = ({ socket, standing, person: { accountUserId } }: Place) =>
    socket !== null && accountUserId !== grant.accountUserId && (!standing || isHostOfNext(accountUserId))
  const staying = [...room.places.values()].filter((place) => isHost(state, place) && staysOn(place))
  const mayReturn = (id: string) => id === grant.participantId || isHostOfNext(state.identities[id])
  goOnWith(live, room, { staying, mayReturn }, () => openRoom(live, entrant, payload))
}

/**
 * A host has come for an event. After another event, it begins a session of its own, in which hosts who are in the
 * room find themselves, too. Only guests first finish their call. A room in which hosts have
 * been among themselves, without an event, becomes that of this one, with all that they have prepared.
 */
export function bringEvent(live: Live, entrant: Entrant, payload: JoinPayload) {
  const { room, grant, standing } = entrant
  const { state } = room
  const event = payload.launchScheduledMeetingId
    ? sessionsIn(live.platform).get(eventOf(live, entrant, payload))
    : null
  if (!state || !event || !standing) return
  if (standing === 'admin' && isAccountDemoted(state, grant.accountUserId ?? '')) return
  const { eventId } = state
  const sessionType = plannedKindOf(live.platform, event.id) ?? state.sessionType
  if (event.id === eventId && (sessionType === state.sessionType || hasHadAudience(state))) return
  if (eventId && isHeld(live, entrant, state, event)) return
  const isNext = eventId !== null || hasHadAudience(state)
  const isCall = isWithGuests(live, entrant, state)
  // The call with somebody after it does not become the event again.
  if (isCall && event.id === state.formerEventId) return
  // What guests have left is not for the event's co-hosts.
  const isAfterGuests = isBetweenGuests(room) && areGuestsGone(live, room, state)
  const isOver = isNext ? !isHeld(live, entrant, state, event) : isAfterGuests
  if (isOver && !isCall) return leaveFormerEvent(live, entrant, payload, event)
  // What hosts have prepared on stage is for its co-hosts, and none of their words before it.
  const eventSince = nextMoment(live, state)
  const record = live.rooms.find(room.id)?.record
  // The patient of another appointment may come back, or be the next.
  const isVisit = record?.kind === 'visit'
  const name = (!isVisit && shortText(payload.sessionName, 200)) || textOf(record?.name)
  // Nobody renames a meeting under its guests.
  if (event.id !== eventId)
    Object.assign(state, areGuestsGone(live, room, state) ? { sessionName: name } : { nextSessionName: name })
  Object.assign(state, { eventId: event.id, eventSince, webinarEndedAt: null })
  if (!isNext && !isCall) state.sessionType = sessionType
  // Guests of the call before are its audience, and wait for its start; so does whoever is on the way into it.
  if (isRehearsal(state)) {
    state.admittedIds = state.admittedIds.filter((id) => isManagerRole(roleOf(state, id)))
    for (const entry of waitingRoomOf(room).entries.values()) if (isLetIn(entry)) forgetGuest(room, entry)
  } else if (needsRegistration(live.platform, event)) forgetThoseGone(room, state)
  tellSession(room, state)
}

/**
 * Who starts a webinar means the one for which they have come, also if the room still holds a colleague's meeting: its audience
 * would go on waiting. Whoever is in that meeting watches, as the host has been asked.
 */
export function bringLaunchedEvent(seat: Seat) {
  const { live, room, state, place } = seat
  const event = sessionsIn(live.platform).get(place.cameFor ?? '')
  const isShow = (id: string | null) => (plannedKindOf(live.platform, id) ?? 'meeting') !== 'meeting'
  if (!event || !isShow(event.id) || isShow(state.eventId)) return
  const sessionName = titleOf(event)
  Object.assign(state, { eventId: event.id, eventSince: nextMoment(live, state), sessionName })
  if (needsRegistration(live.platform, event)) forgetThoseGone(room, state)
  takeSettings(seat)
  askAgainForNext(live, room)
}

/** An event that comes into a running session brings its settings along, and whoever is not there yet comes by its door. */
export function takeSettings(seat: Seat) {
  const { live, room, state } = seat
  const isNew = ([name, value]: [string, unknown]) => (recordOf(state.hostControls)[name] ?? false) !== value
  const changes = Object.entries(live.controlsOfEvent(state.eventId ?? '')).filter(isNew)
  if (changes.length > 0) changeControls(seat, Object.fromEntries(changes))
  // In a session that has only begun, other hosts may be on their way.
  if (Object.keys(state.identities).length > 1) withdrawUnusedUids(room)
}
