import { recordOf, textOf } from '@protocol/fields'
import { isManagerRole } from '@protocol/roles'
import type { JoinPayload } from '@protocol/room/events'
import type { HostControls } from '@protocol/room/records'
import { type EventRecord, firstText, sessionsIn } from '../../events/eventRecords'
import { isDue, needsRegistration, nextStartOf, readSchedule, titleOf } from '../../events/eventSettings'
import {
  eventOfGuest,
  findMeetingCalled,
  findNextSeat,
  findShowOfRoom,
} from '../../events/schedule/showOfRoom'
import { putOffViewer } from '../audience/seats'
import { forgetThoseGone } from '../doors/forgetAbsentGuests'
import { formerRegistrationOf } from '../doors/formerRegistration'
import { withdrawUnusedUids } from '../doors/mediaUidOwners'
import type { Live } from '../live'
import { changeHost } from '../people/changeHost'
import { changeControls, shutDoor } from '../people/controlHandlers'
import type { Entrant } from '../people/identifyEntrant'
import { idsOf, settle } from '../people/roleHandlers'
import { isBetweenGuests, isHost, nextMoment } from '../people/talks'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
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
import { areGuestsGone, type EventTurn, eventTurnOf } from './eventTurn'
import { goOnAmongHosts, goOnWith } from './goOnWith'
import { isEventAwaited, isEventOver } from './heldEvent'
import { hasHadAudience, isRehearsal, plannedKindOf } from './kinds'
import { eventOf, mayHold, openRoom, openRoomFor } from './openRoom'
import { tellSession } from './tellSession'

/** The hosts who are in the room and may hold an event: they go on with it. */
const hostsOfNext = (live: Live, room: LiveRoom, next: EventRecord): Place[] =>
  [...room.places.values()].filter(
    (place) =>
      room.state !== null &&
      isHost(room.state, place) &&
      place.socket !== null &&
      (!place.standing || mayHold(live, room, next, place.person.accountUserId)),
  )

/** Begins a session of its own for the event by whose link a host comes. The host has no place in it yet. */
function beginEvent(live: Live, entrant: Entrant, payload: JoinPayload, next: EventRecord) {
  const { room, grant } = entrant
  const isOwn = ({ person }: Place) => person.accountUserId === grant.accountUserId
  const staying = hostsOfNext(live, room, next).filter((place) => !isOwn(place))
  const { identities = {} } = room.state ?? {}
  const mayReturn = (id: string) => id === grant.participantId || mayHold(live, room, next, identities[id])
  goOnWith(live, room, { staying, mayReturn }, () => openRoomFor(live, entrant, payload))
}

/**
 * A host has come for an event. After another event, it begins a session of its own, in which hosts who are in the room
 * find themselves, too. Only guests first finish their call. A room in which hosts have been among themselves, without an
 * event, becomes that of this one, with all that they have prepared.
 */
export function bringEvent(live: Live, entrant: Entrant, payload: JoinPayload) {
  const { room, grant, standing } = entrant
  const { state } = room
  const event = payload.launchScheduledMeetingId
    ? sessionsIn(live.platform).get(eventOf(live, entrant, payload))
    : null
  if (!state || !event || !standing) return
  const { accountUserId } = grant
  if (standing === 'admin' && isAccountDemoted(state, accountUserId ?? '')) return
  const { eventId } = state
  const sessionType = plannedKindOf(live.platform, event.id) ?? state.sessionType
  if (event.id === eventId && (sessionType === state.sessionType || hasHadAudience(state))) return
  const turn = eventTurnOf(live, room, { accountUserId, standing }, event)
  if (turn === 'waits') return
  if (turn === 'begins') return beginEvent(live, entrant, payload, event)
  if (turn === 'takes over') state.sessionType = sessionType
  const record = live.rooms.find(room.id)?.record
  // The patient of another appointment may come back, or be the next.
  const isVisit = record?.kind === 'visit'
  holdEvent(live, room, event, (!isVisit && shortText(payload.sessionName, 200)) || textOf(record?.name))
}

/**
 * A guest who was left in charge of the call before is a co-host of the event, as where that begins a session of its own: nobody
 * could put them out of it, and they could put out its hosts. Without `next`, whoever comes for it takes the empty place.
 */
function takeHostFromGuest(room: LiveRoom, next: Place | null) {
  const { state } = room
  const host = room.placeOf(state?.hostId)
  if (!state || !host || host.standing) return
  state.isHostChosen = false
  changeHost(room, next)
}

/** Its speakers may have come before their host, as guests of a call: once there is an audience, they would be part of it. */
function bringSpeakersOnStage(live: Live, room: LiveRoom, state: RoomState) {
  for (const place of room.places.values()) {
    const { participantId } = place.person
    const seatId = formerRegistrationOf(room, participantId)
    if (!seatId || !live.isSpeaker(room, seatId) || runsRoom(state, place)) continue
    if (state.roleAssignments[participantId]) continue
    state.roleAssignments[participantId] = 'presenter'
    const more = { role: 'presenter', sendingAllowed: true, screenShareBlocked: false, clearCohost: false }
    room.tell('meeting-state:role-changed', { ...idsOf(place), ...more })
    settle({ room, state }, place)
  }
}

/** Whether somebody has come by the link of one of an event's speakers. */
const isSpeakerOf = (live: Live, room: LiveRoom, participantId: string, event: EventRecord): boolean =>
  eventOfGuest(live.platform, room, participantId) === event.id &&
  live.isSpeaker(room, formerRegistrationOf(room, participantId) ?? '')

/** Who takes two classes after each other, and stays, is counted in both. */
function seatForNext({ platform }: Live, room: LiveRoom, state: RoomState, next: EventRecord) {
  for (const { person } of room.places.values()) {
    const { participantId } = person
    const registration = findNextSeat(platform, room, participantId, next.id)
    const formerId = formerRegistrationOf(room, participantId)
    const seat = formerId && state.seats[formerId]
    if (!registration || !seat) continue
    state.seats[registration.id] ??= seat
    delete state.seats[formerId]
  }
}

/** Whether no guest is there, nor may be back in a moment, but those who have come for an event. */
function isAmongItsPeople({ platform }: Live, room: LiveRoom, state: RoomState, event: EventRecord): boolean {
  const now = platform.clock.now()
  const isOfEvent = ({ person }: Place) => eventOfGuest(platform, room, person.participantId) === event.id
  return [...room.places.values()].every(
    (place) => isHost(state, place) || !isExpected(place, now) || isOfEvent(place),
  )
}

/** Who has watched what was there before has no seat in this event, and would go on as no more than "1 watching". */
function putOffWatching(live: Live, room: LiveRoom, state: RoomState, event: EventRecord) {
  for (const seat of room.audience.seats.values()) {
    const isOfEvent = eventOfGuest(live.platform, room, seat.id) === event.id
    if (!seat.place.standing && !isOfEvent) putOffViewer(live, room, state, seat)
  }
}

/** The running session becomes that of an event. */
function holdEvent(live: Live, room: LiveRoom, event: EventRecord, name: string, host: Place | null = null) {
  const { state } = room
  if (!state) return
  const isOther = event.id !== state.eventId
  if (isOther) {
    takeHostFromGuest(room, host)
    seatForNext(live, room, state, event)
    if (needsRegistration(live.platform, event)) putOffWatching(live, room, state, event)
  }
  // What hosts have prepared on stage is for its co-hosts, and none of their words before it.
  const eventSince = nextMoment(live, state)
  // Nobody renames a meeting under its guests.
  const newName = isOther ? name : state.nextSessionName
  const mayRename = isAmongItsPeople(live, room, state, event)
  if (newName)
    Object.assign(
      state,
      mayRename ? { sessionName: newName, nextSessionName: undefined } : { nextSessionName: newName },
    )
  const isAfterAnother = isOther && state.eventId !== null
  Object.assign(state, { eventId: event.id, eventSince, webinarEndedAt: null })
  // Nobody who was at the event before gets a recording of this one.
  if (isAfterAnother) live.nextTalkBegins.emit(room)
  // Guests of the call before are its audience, and wait for its start; so does whoever is on the way into it.
  if (isRehearsal(state)) {
    state.admittedIds = state.admittedIds.filter(
      (id) => isManagerRole(roleOf(state, id)) || isSpeakerOf(live, room, id, event),
    )
    for (const entry of waitingRoomOf(room).entries.values()) if (isLetIn(entry)) forgetGuest(room, entry)
  } else if (needsRegistration(live.platform, event)) forgetThoseGone(room, state)
  bringSpeakersOnStage(live, room, state)
  tellSession(room, state)
}

/** Whoever has left by mistake is back by then. */
const MISTAKE_MS = 20_000
const ASKED_EVERY_MS = 60_000
/** Hosts start a little before the time, and people come. */
const EARLY_MS = 10 * 60_000

/**
 * The hosts who have only opened the room, or have stayed after another event, while a webinar or live stream is planned there:
 * with that and its start. What they hold with a guest is their own, unless all guests are early for the same event.
 */
function listOfRoom(live: Live, room: LiveRoom, mayLackPeople = false) {
  const { platform } = live
  const { state } = room
  if (!state) return []
  const earlier = [state.eventId, state.formerEventId].flatMap((id) => id || [])
  const places = [...room.places.values()]
  const eventOf = ({ person }: Place) => eventOfGuest(platform, room, person.participantId)
  // Speakers who have stayed after a live stream don't keep the next audience waiting.
  const isOfFormer = (place: Place) =>
    state.eventId !== null && state.sessionType !== 'meeting' && eventOf(place) === state.eventId
  const guests = places.filter((place) => !place.standing && !isOfFormer(place))
  const meant = new Set(guests.flatMap((guest) => eventOf(guest) ?? []))
  const [ofGuests = null] = meant
  if (meant.size > 1 || (ofGuests && state.eventId)) return []
  const show = findShowOfRoom(platform, room, { ofGuests, earlier, mayLackPeople })
  if (!show) return []
  const holdsIt = ({ person }: Place) => mayHold(live, room, show.next, person.accountUserId)
  // Its invited co-hosts run the room only once it is held.
  if (!guests.every((guest) => eventOf(guest) ?? holdsIt(guest))) return []
  return places
    .filter((place) => place.socket !== null && runsRoom(state, place) && holdsIt(place))
    .map((place) => ({ place, ...show }))
}

/** The hosts in a room who have come for an event while another one was held, with that event and its start. */
function listAwaited({ platform }: Live, { state, places }: LiveRoom) {
  if (!state) return []
  return [...places.values()].flatMap((place) => {
    const next = sessionsIn(platform).get(place.cameFor ?? '')
    // A series is stored as completed after each of its meetings, and goes on.
    const ends = next && readSchedule(next).series.recurringEvent ? ['cancelled'] : ['cancelled', 'completed']
    const isOver = !next || ends.includes(firstText(next, 'status'))
    // Whom a host has made a guest meanwhile begins nothing.
    if (isOver || next.id === state.eventId || !place.socket || !runsRoom(state, place)) return []
    return [{ place, next, startMs: nextStartOf(next, platform.clock.now()) ?? 0 }]
  })
}

/**
 * The hosts of a webinar or live stream that has come into a call with guests, who were to finish it first. Until they have, it
 * is a meeting: nothing there starts a stream, and its audience waits.
 */
function listJoined(live: Live, room: LiveRoom) {
  const { state } = room
  const held = sessionsIn(live.platform).get(state?.eventId ?? '')
  const isShow = (plannedKindOf(live.platform, held?.id ?? null) ?? 'meeting') !== 'meeting'
  if (!state || !held || !isShow || state.sessionType !== 'meeting' || hasHadAudience(state)) return []
  return hostsOfNext(live, room, held).map((place) => ({ place, next: held, startMs: 0 }))
}

function beginAmongHosts(live: Live, room: LiveRoom, next: EventRecord, { person }: Place) {
  const startedBy = person.accountUserId ?? undefined
  goOnAmongHosts(live, room, hostsOfNext(live, room, next), () =>
    openRoom(live, room, { eventId: next.id, startedBy, sessionName: titleOf(next) }),
  )
}

/** Whether the guests of one class who are still there have registered for the next one, too: they wait for it as all others do. */
function takeBoth({ platform }: Live, room: LiveRoom, state: RoomState, next: EventRecord): boolean {
  const now = platform.clock.now()
  const isClass = state.sessionType === 'meeting' && plannedKindOf(platform, next.id) === 'meeting'
  return (
    isClass &&
    [...room.places.values()].every(
      (place) =>
        isHost(state, place) ||
        !isExpected(place, now) ||
        findNextSeat(platform, room, place.person.participantId, next.id) !== null,
    )
  )
}

/** How early a host lets the next client in, and no other event of the room comes between. */
const LET_IN_EARLY_MS = 10 * 60_000

/**
 * Somebody is at the door for the next event, whose time has come, and its host sits alone in the one before: nothing tells them
 * to open another link. A host who lets them in has a meeting begin a little early.
 */
export function goOnToNext(live: Live, room: LiveRoom, next: EventRecord, mayBeEarly: boolean) {
  const { platform } = live
  const { state } = room
  const now = platform.clock.now()
  const held = sessionsIn(platform).get(state?.eventId ?? '')
  const earlyMs = mayBeEarly && plannedKindOf(platform, next.id) === 'meeting' ? LET_IN_EARLY_MS : 0
  const isTime = isDue(next, now) && (nextStartOf(next, now) ?? now) <= now + earlyMs
  if (!state || !held || !isTime || (isDue(held, now) && !isEventOver(platform, room))) return
  const hasGuests = !areGuestsGone(live, room, state)
  if (state.hostControls.meetingLocked || (hasGuests && !takeBoth(live, room, state, next))) return
  const host = hostsOfNext(live, room, next).find(({ standing }) => standing)
  if (!host) return
  if (hasGuests) return goOnWithEvent(live, room, { next, place: host, turn: 'joins' })
  const { accountUserId } = host.person
  const asWaiting = { accountUserId, standing: host.standing, isWaiting: true }
  if (eventTurnOf(live, room, asWaiting, next) !== 'begins') return
  // Whom the host alone there has let in, and who is still on the way, comes to what begins now.
  const { entries } = waitingRoomOf(room)
  const onTheWay = [...entries].filter(([, one]) => isLetIn(one) && !one.enteredAs && !one.isLetInByRule)
  beginAmongHosts(live, room, next, host)
  for (const [id, entry] of onTheWay) entries.set(id, entry)
  askAgainForNext(live, room)
}

/**
 * A host lets somebody in after an event, and one of the hosts there has come for the next: that begins, and no call that belongs
 * to none. Before its time, the guest may be that of a colleague who has stayed.
 */
export function goOnToAwaited(live: Live, room: LiveRoom) {
  if (!isEventOver(live.platform, room)) return
  const [awaited] = listAwaited(live, room).toSorted((one, other) => one.startMs - other.startMs)
  if (!awaited) return
  const { next } = awaited
  const isForAll = [...room.places.values()].every(({ socket, cameFor }) => !socket || cameFor === next.id)
  goOnToNext(live, room, next, isForAll)
}

/** Begins the event for which somebody has waited, if it is its turn by now. */
function beginAwaitedEvent(live: Live, room: LiveRoom) {
  const { state, places } = room
  if (!state) return
  const now = live.platform.clock.now()
  // Whoever only watches has no call to finish: anybody could, and keep a webinar's audience outside for good.
  const [joined] = listJoined(live, room)
  if (joined && isAmongItsPeople(live, room, state, joined.next))
    return goOnWithEvent(live, room, { ...joined, turn: 'takes over' })
  // Until its time the room is the other's, whose host is still there, or may only have started the computer anew.
  const isOthers = places.size > 1 || isEventAwaited(live.platform, state)
  // Whoever has opened the link of next week's stays in today's, whose guest may come back.
  const due = listAwaited(live, room).filter(
    ({ next, startMs }) => isDue(next, now) && (!isOthers || startMs <= now),
  )
  const turnOf = ({ place, next }: { place: Place; next: EventRecord }) => {
    const host = { accountUserId: place.person.accountUserId, standing: place.standing, isWaiting: true }
    return eventTurnOf(live, room, host, next)
  }
  const held = sessionsIn(live.platform).get(state.eventId ?? '')
  const isBusy = state.hostControls.meetingLocked || (held !== null && isDue(held, now))
  const ofRoom = isBusy ? [] : listOfRoom(live, room).filter(({ startMs }) => startMs <= now)
  const turns = [
    // Guests of the event before may stay for this one. Whom hosts have let in without one has them for themselves.
    ...due
      .map((one) => ({ ...one, turn: turnOf(one) }))
      .filter(({ turn }) => turn !== 'joins' || state.eventId !== null),
    ...ofRoom.map((one) => {
      const turn = turnOf(one)
      // Nor has who is early for it.
      const afterGuests = hasHadAudience(state) ? 'waits' : 'takes over'
      return { ...one, turn: turn === 'joins' ? afterGuests : turn } as const
    }),
  ]
  const awaited = turns.find(({ turn }) => turn !== 'waits')
  if (!awaited) return
  goOnWithEvent(live, room, awaited)
}

/** A room's hosts hold another event from now on, for which one of them has come, or its people. */
function goOnWithEvent(
  live: Live,
  room: LiveRoom,
  { next, place, turn }: { next: EventRecord; place: Place; turn: EventTurn },
) {
  const { state } = room
  if (turn === 'begins') beginAmongHosts(live, room, next, place)
  else if (state) {
    if (turn === 'takes over') state.sessionType = plannedKindOf(live.platform, next.id) ?? state.sessionType
    holdEvent(live, room, next, titleOf(next), place)
    takeSettings({ live, room, state, place, id: place.person.participantId })
    room.changed()
    live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
  }
  askAgainForNext(live, room)
}

/**
 * Somebody who is registered for an event comes to hosts who have only opened the room, and to nobody else but its people: they
 * hold that event. Otherwise it would count as missed, strangers would be in it, and no replay would reach its registrants.
 */
export function holdAsked(
  live: Live,
  room: LiveRoom,
  next: EventRecord,
  isOfNext: (place: Place) => boolean,
) {
  const { state } = room
  const now = live.platform.clock.now()
  const startMs = nextStartOf(next, now) ?? now
  const isTime = isDue(next, now) && startMs <= now + EARLY_MS
  if (!state || state.eventId || state.formerEventId || state.hostControls.meetingLocked || !isTime) return
  if ([...room.places.values()].some((place) => !place.standing && !isOfNext(place))) return
  const place = hostsOfNext(live, room, next).find(({ standing }) => standing)
  if (!place) return
  const host = { accountUserId: place.person.accountUserId, standing: place.standing, isWaiting: true }
  const turn = eventTurnOf(live, room, host, next)
  if (turn === 'waits') return
  const { waitingRoomEnabled } = state.hostControls
  goOnWithEvent(live, room, { next, place, turn })
  // Nobody opens a door by knocking early that hosts have shut, as to talk about the guest who has just left.
  if (waitingRoomEnabled && now < startMs) shutDoor(live, (one) => one === room)
}

/**
 * The first guest of an ordinary meeting comes to hosts who have only opened the room: they hold it, with its settings. It would
 * not record itself otherwise.
 */
export function holdMeetingCalled(live: Live, room: LiveRoom, title: string) {
  const isVisit = live.rooms.find(room.id)?.record.kind === 'visit'
  if (!room.state || room.state.eventId || isBetweenGuests(room) || isVisit) return
  const meeting = findMeetingCalled(live.platform, room, title)
  if (meeting) holdAsked(live, room, meeting, () => false)
}

/**
 * A host has come early for the next event, and found another one held. Theirs begins by itself as soon as it can: its people
 * would be kept outside, and nothing tells the host to open the link again. Call it when somebody has come or left.
 */
export function planAwaitedEvent(live: Live, room: LiveRoom, afterMs = MISTAKE_MS) {
  // A clinic's patients come in whatever their doctor has come for.
  if (live.rooms.find(room.id)?.record.kind === 'visit') return
  const listNext = () => [
    ...listJoined(live, room),
    ...listAwaited(live, room),
    ...listOfRoom(live, room, true),
  ]
  if (listNext().length === 0) return
  const { clock } = live.platform
  room.stopAwaiting?.()
  room.stopAwaiting = clock.after(afterMs, () => {
    beginAwaitedEvent(live, room)
    const startsMs = listNext().map(({ startMs }) => startMs - clock.now())
    planAwaitedEvent(live, room, Math.min(ASKED_EVERY_MS, ...startsMs.filter((inMs) => inMs > 0)))
  })
}

/** What somebody starts who has only opened the room. */
function findMeantShow({ live, room, state, place }: Seat): EventRecord | null {
  const show =
    state.eventId || state.formerEventId ? null : findShowOfRoom(live.platform, room, { earlyMs: EARLY_MS })
  if (!show || show.startMs > live.platform.clock.now() + EARLY_MS) return null
  return mayHold(live, room, show.next, place.person.accountUserId) ? show.next : null
}

/**
 * Who starts a webinar means the one for which they have come, also if the room still holds a colleague's meeting: its audience
 * would go on waiting. Whoever is in that meeting watches, as the host has been asked.
 */
export function bringLaunchedEvent(seat: Seat) {
  const { live, room, state, place } = seat
  const event = sessionsIn(live.platform).get(place.cameFor ?? '') ?? findMeantShow(seat)
  const isShow = (id: string | null) => (plannedKindOf(live.platform, id) ?? 'meeting') !== 'meeting'
  if (!event || !isShow(event.id) || isShow(state.eventId)) return
  const sessionName = titleOf(event)
  takeHostFromGuest(room, place)
  Object.assign(state, { eventId: event.id, eventSince: nextMoment(live, state), sessionName })
  if (needsRegistration(live.platform, event)) {
    putOffWatching(live, room, state, event)
    forgetThoseGone(room, state)
  }
  bringSpeakersOnStage(live, room, state)
  takeSettings(seat)
  askAgainForNext(live, room)
}

/** The call after an event has a waiting room by itself, which its hosts have not planned for the next one. */
function doorAfterCall(live: Live, room: LiveRoom, state: RoomState): Partial<HostControls> {
  const event = sessionsIn(live.platform).get(state.eventId ?? '')
  const record = live.rooms.find(room.id)?.record
  if (!state.formerEventId || !event || !record || !isAmongItsPeople(live, room, state, event)) return {}
  const { waitingRoomEnabled } = controlsOfRoom(record)
  return { waitingRoomEnabled }
}

/** An event that comes into a running session brings its settings along, and whoever is not there yet comes by its door. */
export function takeSettings(seat: Seat) {
  const { live, room, state } = seat
  const isNew = ([name, value]: [string, unknown]) => (recordOf(state.hostControls)[name] ?? false) !== value
  const planned = { ...doorAfterCall(live, room, state), ...live.controlsOfEvent(state.eventId ?? '') }
  const changes = Object.entries(planned).filter(isNew)
  if (changes.length > 0) changeControls(seat, Object.fromEntries(changes))
  // In a session that has only begun, other hosts may be on their way.
  if (Object.keys(state.identities).length > 1) withdrawUnusedUids(room)
}
