import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { isDue, needsRegistration, nextStartOf, titleOf } from '../../events/eventSettings'
import {
  findLinkedMeeting,
  findMeetingOfLink,
  findNextSeat,
  type MeetingLink,
} from '../../events/schedule/showOfRoom'
import { isForVisits } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { changeRunning, shutDoor } from '../people/controlHandlers'
import { countsForNext, isConnected } from '../people/presence'
import { guestsWithHosts } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isDoorShut } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'
import { isLetIn } from '../waiting-room/findAdmission'
import { askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { type Claim, listAwaited, listHostsOf, listJoined, listPlanned, turnOfClaim } from './claims'
import { isEventAwaited, isEventOver } from './eventProgress'
import type { EventTurn } from './eventTurn'
import { goOnAmongHosts } from './goOnWith'
import { holdEvent, isAmongItsPeople, takeSettings } from './holdEvent'
import { hasHadAudience, isOnAir, plannedKindOf } from './kinds'
import { openRoom } from './openRoom'

/**
 * The next event of a room begins by itself, for hosts who are there already and open no link: when one of its people asks for
 * it, or when its time has come. Its people would be kept outside otherwise.
 */

/** Hosts may start an event this long before its time, because people come early, too. */
export const EARLY_MS = 10 * 60_000

/** The hosts of a room hold another event from now on. */
function goOn(
  live: LivePlatform,
  room: LiveRoom,
  { next, participant }: Omit<Claim, 'startMs'>,
  turn: EventTurn,
) {
  const { state } = room
  const { accountUserId, participantId } = participant.person
  if (turn === 'begins') {
    const startedBy = accountUserId ?? undefined
    const beginNext = () => openRoom(live, room, { eventId: next.id, startedBy, sessionName: titleOf(next) })
    goOnAmongHosts(live, room, listHostsOf(live, room, next), beginNext, next)
  } else if (state) {
    if (turn === 'takes over' && !hasHadAudience(state))
      state.sessionType = plannedKindOf(live.platform, next.id) ?? state.sessionType
    holdEvent(live, room, next, { host: participant })
    takeSettings({ live, room, state, participant, id: participantId })
    room.changed()
    live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
  }
  askAgainForNext(live, room)
}

/**
 * Whether the guests of one class who are still there have registered for the next one, too. Then
 * they wait for it like all others.
 */
function takeBoth(
  { platform }: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  next: EventRecord,
  guests: readonly Participant[],
): boolean {
  const isClass = state.sessionType === 'meeting' && plannedKindOf(platform, next.id) === 'meeting'
  return (
    isClass &&
    guests.every(({ person }) => findNextSeat(platform, room, person.participantId, next.id) !== null)
  )
}

/** Whether a room's hosts are busy with an event whose time it is, or have shut themselves in with somebody. */
function isBusy({ platform }: LivePlatform, room: LiveRoom, state: RoomState): boolean {
  const held = sessionsIn(platform).get(state.eventId ?? '')
  const isHeldNow = held !== null && isDue(held, platform.clock.now()) && !isEventOver(platform, room)
  return state.hostControls.meetingLocked || isHeldNow
}

interface Asking {
  /** A host lets them in: a meeting then begins a little early also after another event. */
  isAdmission?: boolean
  /** Who else has come for it. */
  isOfNext?: (participant: Participant) => boolean
}

/**
 * Begins an event when one of its people is at the door, or is let in, and a host who may hold it
 * is in the room. Otherwise it would count as missed, strangers would be in it, and no replay would
 * reach its registrants.
 */
export function holdAsked(
  live: LivePlatform,
  room: LiveRoom,
  next: EventRecord,
  { isAdmission = false, isOfNext = () => false }: Asking = {},
) {
  const { platform } = live
  const { state } = room
  if (!state || isBusy(live, room, state)) return
  const now = platform.clock.now()
  const isAfterAnother = state.eventId !== null
  const isMeeting = plannedKindOf(platform, next.id) === 'meeting'
  const isLetIntoMeeting = isAdmission && isMeeting
  // Somebody who is early must not end what others are watching.
  const mayBeEarly = !isOnAir(state) && (!isAfterAnother || isLetIntoMeeting)
  const startMs = nextStartOf(next, now) ?? now
  // Registrants only ask at the door. People who are invited are with their host by then.
  const earlyMs = isMeeting && !needsRegistration(platform, next) ? Infinity : EARLY_MS
  const earliestMs = mayBeEarly ? startMs - earlyMs : startMs
  if (!isDue(next, now) || now < earliestMs) return
  const participant = listHostsOf(live, room, next).find(({ standing }) => standing)
  const guests = guestsWithHosts(room, (one) => countsForNext(one, now))
  const hasOthers = !guests.every(isOfNext)
  const mayOthersStay = !hasOthers || (isAfterAnother && takeBoth(live, room, state, next, guests))
  if (!participant || !mayOthersStay) return
  const turn = hasOthers ? 'joins' : turnOfClaim(live, room, { next, participant }, { isAsked: true })
  if (turn === 'waits') return
  const { waitingRoomEnabled } = state.hostControls
  // Guests whom the host has let in, and who are still on their way, come to the event that begins
  // now.
  const { entries } = waitingRoomOf(room)
  const onTheWay = [...entries].filter(([, one]) => isLetIn(one) && !one.enteredAs && !one.isLetInByRule)
  goOn(live, room, { next, participant }, turn)
  if (turn === 'begins') for (const [id, entry] of onTheWay) entries.set(id, entry)
  // Hosts may have shut the door, as to talk about the guest who has just left. An early knock must
  // not open it.
  if (waitingRoomEnabled && now < startMs && !isAfterAnother) shutDoor(live, (one) => one === room)
}

/**
 * For a host who lets somebody in after an event, while one of the hosts there has come for the
 * next one. That begins, because a new call would belong to no event. Before its time, the guest
 * may be that of a colleague who has stayed.
 */
export function holdAwaited(live: LivePlatform, room: LiveRoom) {
  if (!isEventOver(live.platform, room)) return
  const [awaited] = listAwaited(live, room).toSorted((one, other) => one.startMs - other.startMs)
  if (!awaited) return
  const { next } = awaited
  const isForAll = [...room.participants.values()].every(
    (one) => !isConnected(one) || one.cameFor === next.id,
  )
  holdAsked(live, room, next, { isAdmission: isForAll })
}

/** The meetings that are planned now and named by the links of guests. Null is among them if somebody has come for none. */
export function listMeetingsOf({ platform }: LivePlatform, room: LiveRoom, guests: readonly Participant[]) {
  const links = new Map(guests.map(({ link }) => [link?.eventId, link]))
  const meetings = [...links.values()].map((link) => {
    // Many meetings may have the title of an older link.
    const named = link ? findLinkedMeeting(platform, link.eventId) : null
    return link && named && findMeetingOfLink(platform, room, link)?.id === named.id ? named : null
  })
  return [...new Map(meetings.map((meeting) => [meeting?.id, meeting])).values()]
}

/**
 * Hosts who stay see the people of one planned meeting after other guests. It begins in the same session as soon as its first
 * guest comes in.
 */
export function holdNextMeeting(live: LivePlatform, room: LiveRoom, state: RoomState, next: EventRecord) {
  if (next.id === state.eventId) return
  const now = live.platform.clock.now()
  const present = listMeetingsOf(live, room, guestsWithHosts(room, isConnected))
  const areOthersThere = present.some((meeting) => meeting?.id !== next.id)
  // Somebody may come back from their own meeting to those of the next one.
  const hasBegun = areOthersThere && state.talks?.some(({ eventId }) => eventId === next.id)
  // Until then, somebody may still come for the one before.
  const mayOthersCome = areOthersThere || isEventAwaited(live.platform, state)
  const isTooEarly = mayOthersCome && now < (nextStartOf(next, now) ?? now) - EARLY_MS
  const held = sessionsIn(live.platform).get(state.eventId ?? '')
  const isShow = (plannedKindOf(live.platform, state.eventId) ?? 'meeting') !== 'meeting'
  // The people of a class or a show would go on waiting outside.
  const hasOthersToCome = isShow || (held !== null && needsRegistration(live.platform, held))
  if (hasBegun || isTooEarly || hasOthersToCome) return
  // Patients follow each other by rules of their own.
  if (isOnAir(state) || room.isForPatients()) return
  const participant = listHostsOf(live, room, next).find(({ standing }) => standing)
  if (!participant) return
  // Hosts may have named the session for this guest.
  const { nextName } = state
  goOn(live, room, { next, participant }, 'joins')
  state.nextName = nextName
  // This one may record itself, though hosts have stopped the recording of the one before.
  changeRunning(live, (one) => one === room, { recordsSince: now })
}

/**
 * Begins an ordinary meeting when its first guest comes to hosts who have only opened the room, or have seen other guests,
 * or waited for them in vain. It needs the meeting's settings, for example to record itself.
 */
export function holdMeetingOfLink(live: LivePlatform, room: LiveRoom, link: MeetingLink) {
  const { state } = room
  if (!state || isForVisits(live.platform, room)) return
  // Somebody may stay from meeting to meeting. But whoever walks in by an open door joins those who are there.
  if (!isDoorShut(state) && guestsWithHosts(room, isConnected).length > 0) return
  const meeting = findMeetingOfLink(live.platform, room, link)
  if (!meeting) return
  if (state.eventId || state.talks) holdNextMeeting(live, room, state, meeting)
  else holdAsked(live, room, meeting)
}

/** The event whose time has come, if it is its turn by now, and how. */
function findDue(live: LivePlatform, room: LiveRoom, state: RoomState): [Claim, EventTurn] | null {
  const { platform } = live
  const now = platform.clock.now()
  const guests = guestsWithHosts(room)
  // Whoever reloads the page is back in a moment. Once their place has ended, this is asked again.
  if (guests.length > 0 && !guests.some(isConnected)) return null
  // Attendees in the Viewer have no call to finish. Otherwise anybody could watch, and keep a
  // webinar's audience outside for good.
  const [joined] = listJoined(live, room)
  if (joined && isAmongItsPeople(live, room, joined.next)) return [joined, 'takes over']
  // Before the event's time, the room belongs to another host, who is still there or may only have
  // restarted the computer.
  const isOthers = room.participants.size > 1 || isEventAwaited(platform, state)
  for (const claim of listAwaited(live, room)) {
    // A host who has opened the link of next week's event stays in today's, whose guest may come
    // back.
    if (!isDue(claim.next, now) || (isOthers && claim.startMs > now)) continue
    const turn = turnOfClaim(live, room, claim)
    // Guests of the event before may stay for this one. But guests whom hosts have let in without
    // an event have the hosts for themselves.
    if (turn !== 'waits' && (turn !== 'joins' || state.eventId !== null)) return [claim, turn]
  }
  if (isBusy(live, room, state)) return null
  for (const claim of listPlanned(live, room)) {
    if (claim.startMs > now) continue
    const turn = turnOfClaim(live, room, claim)
    if (turn === 'begins' || turn === 'takes over') return [claim, turn]
    // People who are early for the event have no call to finish. A broadcast without an event that
    // runs at its time becomes the event.
    if (turn === 'joins') return [claim, 'takes over']
  }
  return null
}

/**
 * For a host who starts a show after another one has gone off air, or who has come back by the link
 * of one that is over. They mean the next one, if they have come for it or its time has come.
 * Otherwise the former one would go on, and the next one's people would wait outside.
 */
export function holdStarted(live: LivePlatform, room: LiveRoom, host: Participant | null) {
  const { state } = room
  if (!state || !host || isOnAir(state)) return
  const now = live.platform.clock.now()
  const held = sessionsIn(live.platform).get(state.eventId ?? '')
  const isPast = held?.status === 'completed' && !isDue(held, now)
  if (!isPast && !hasHadAudience(state)) return
  const claims = [
    ...listAwaited(live, room).filter(({ startMs }) => startMs <= now + EARLY_MS),
    ...listPlanned(live, room).filter(({ startMs }) => startMs <= (isPast ? now + EARLY_MS : now)),
  ]
  const isTheirs = (claim: Claim) =>
    claim.participant === host && isDue(claim.next, now) && turnOfClaim(live, room, claim) === 'begins'
  const meant = claims.find(isTheirs)
  if (meant) goOn(live, room, meant, 'begins')
}

/** Somebody who has left by mistake is back by then. */
const MISTAKE_MS = 20_000
const ASKED_EVERY_MS = 60_000

/** Has the next event of a room begin as soon as it can. Call it when somebody has come or left. */
export function planNextEvent(live: LivePlatform, room: LiveRoom, afterMs = MISTAKE_MS) {
  // A clinic's patients come in whichever appointment their doctor has come for.
  if (isForVisits(live.platform, room)) return
  const listClaims = () => [
    ...listJoined(live, room),
    ...listAwaited(live, room),
    ...listPlanned(live, room, { mayLackPeople: true }),
  ]
  if (listClaims().length === 0) return
  const { clock } = live.platform
  room.stopAwaiting?.()
  room.stopAwaiting = clock.after(afterMs, () => {
    const due = room.state && findDue(live, room, room.state)
    if (due) goOn(live, room, ...due)
    const startsMs = listClaims().map(({ startMs }) => startMs - clock.now())
    planNextEvent(live, room, Math.min(ASKED_EVERY_MS, ...startsMs.filter((inMs) => inMs > 0)))
  })
}
