import { type EventRecord, sessionsIn } from '../../events/eventRecords'
import { isDue, nextStartOf, titleOf } from '../../events/eventSettings'
import { findMeetingCalled, findNextSeat } from '../../events/schedule/showOfRoom'
import type { LivePlatform } from '../live'
import { shutDoor } from '../people/controlHandlers'
import { isBetweenGuests, isHost } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpected, type Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { isLetIn } from '../waiting-room/findAdmission'
import { askAgainForNext } from '../waiting-room/reviewWaitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { type Claim, listAwaited, listHostsOf, listJoined, listPlanned, turnOfClaim } from './claims'
import type { EventTurn } from './eventTurn'
import { goOnAmongHosts } from './goOnWith'
import { holdEvent, isAmongItsPeople, takeSettings } from './holdEvent'
import { isEventAwaited, isEventOver } from './eventProgress'
import { hasHadAudience, isOnAir, plannedKindOf } from './kinds'
import { openRoom } from './openRoom'

/**
 * The next event of a room begins by itself, for hosts who are there already and open no link: when one of its people asks for
 * it, or when its time has come. Its people would be kept outside otherwise.
 */

/** Hosts start a little before the time, and people come. */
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

/** Whether the guests of one class who are still there have registered for the next one, too: they wait for it as all others do. */
function takeBoth({ platform }: LivePlatform, room: LiveRoom, state: RoomState, next: EventRecord): boolean {
  const now = platform.clock.now()
  const isClass = state.sessionType === 'meeting' && plannedKindOf(platform, next.id) === 'meeting'
  return (
    isClass &&
    [...room.participants.values()].every(
      (participant) =>
        isHost(state, participant) ||
        !isExpected(participant, now) ||
        findNextSeat(platform, room, participant.person.participantId, next.id) !== null,
    )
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
 * One of an event's people is at the door, or is let in, and a host who may hold it is in the room: it begins. Otherwise it would
 * count as missed, strangers would be in it, and no replay would reach its registrants.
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
  // Nobody ends by being early what others are watching.
  const mayBeEarly =
    !isOnAir(state) && (!isAfterAnother || (isAdmission && plannedKindOf(platform, next.id) === 'meeting'))
  const startMs = nextStartOf(next, now) ?? now
  if (!isDue(next, now) || startMs > now + (mayBeEarly ? EARLY_MS : 0)) return
  const participant = listHostsOf(live, room, next).find(({ standing }) => standing)
  const isOthers = (one: Participant) => !isHost(state, one) && isExpected(one, now) && !isOfNext(one)
  const hasOthers = [...room.participants.values()].some(isOthers)
  if (!participant || (hasOthers && !(isAfterAnother && takeBoth(live, room, state, next)))) return
  const turn = hasOthers ? 'joins' : turnOfClaim(live, room, { next, participant })
  if (turn === 'waits') return
  const { waitingRoomEnabled } = state.hostControls
  // Whom the host alone there has let in, and who is still on the way, comes to what begins now.
  const { entries } = waitingRoomOf(room)
  const onTheWay = [...entries].filter(([, one]) => isLetIn(one) && !one.enteredAs && !one.isLetInByRule)
  goOn(live, room, { next, participant }, turn)
  if (turn === 'begins') for (const [id, entry] of onTheWay) entries.set(id, entry)
  // Nobody opens a door by knocking early that hosts have shut, as to talk about the guest who has just left.
  if (waitingRoomEnabled && now < startMs && !isAfterAnother) shutDoor(live, (one) => one === room)
}

/**
 * A host lets somebody in after an event, and one of the hosts there has come for the next: that begins, and no call that belongs
 * to none. Before its time, the guest may be that of a colleague who has stayed.
 */
export function holdAwaited(live: LivePlatform, room: LiveRoom) {
  if (!isEventOver(live.platform, room)) return
  const [awaited] = listAwaited(live, room).toSorted((one, other) => one.startMs - other.startMs)
  if (!awaited) return
  const { next } = awaited
  const isForAll = [...room.participants.values()].every(
    ({ socket, cameFor }) => !socket || cameFor === next.id,
  )
  holdAsked(live, room, next, { isAdmission: isForAll })
}

/**
 * The first guest of an ordinary meeting comes to hosts who have only opened the room: they hold it, with its settings. It would
 * not record itself otherwise.
 */
export function holdMeetingCalled(live: LivePlatform, room: LiveRoom, title: string) {
  const isVisit = live.rooms.find(room.id)?.record.kind === 'visit'
  if (!room.state || room.state.eventId || isBetweenGuests(room) || isVisit) return
  const meeting = findMeetingCalled(live.platform, room, title)
  if (meeting) holdAsked(live, room, meeting)
}

/** The event whose time has come, if it is its turn by now, and how. */
function findDue(live: LivePlatform, room: LiveRoom, state: RoomState): [Claim, EventTurn] | null {
  const { platform } = live
  const now = platform.clock.now()
  // Whoever only watches has no call to finish: anybody could, and keep a webinar's audience outside for good.
  const [joined] = listJoined(live, room)
  if (joined && isAmongItsPeople(live, room, state, joined.next)) return [joined, 'takes over']
  // Until its time the room is the other's, whose host is still there, or may only have started the computer anew.
  const isOthers = room.participants.size > 1 || isEventAwaited(platform, state)
  for (const claim of listAwaited(live, room)) {
    // Whoever has opened the link of next week's stays in today's, whose guest may come back.
    if (!isDue(claim.next, now) || (isOthers && claim.startMs > now)) continue
    const turn = turnOfClaim(live, room, claim)
    // Guests of the event before may stay for this one. Whom hosts have let in without one has them for themselves.
    if (turn !== 'waits' && (turn !== 'joins' || state.eventId !== null)) return [claim, turn]
  }
  if (isBusy(live, room, state)) return null
  for (const claim of listPlanned(live, room)) {
    if (claim.startMs > now) continue
    const turn = turnOfClaim(live, room, claim)
    if (turn === 'begins' || turn === 'takes over') return [claim, turn]
    // Nor has who is early for it a call to finish, and a broadcast of no event that runs by then is that one.
    if (turn === 'joins') return [claim, 'takes over']
  }
  return null
}

/**
 * A host starts a show while another one has just gone off air: they mean the next one, if they have come for it, or its time has
 * come. The former would go on otherwise, and the next one's people wait outside all the time.
 */
export function holdStarted(live: LivePlatform, room: LiveRoom, host: Participant | null) {
  const { state } = room
  if (!state || !host || isOnAir(state) || !hasHadAudience(state)) return
  const now = live.platform.clock.now()
  const claims = [
    ...listAwaited(live, room).filter(({ startMs }) => startMs <= now + EARLY_MS),
    ...listPlanned(live, room).filter(({ startMs }) => startMs <= now),
  ]
  const isTheirs = (claim: Claim) =>
    claim.participant === host && isDue(claim.next, now) && turnOfClaim(live, room, claim) === 'begins'
  const meant = claims.find(isTheirs)
  if (meant) goOn(live, room, meant, 'begins')
}

/** Whoever has left by mistake is back by then. */
const MISTAKE_MS = 20_000
const ASKED_EVERY_MS = 60_000

/** Has the next event of a room begin as soon as it can. Call it when somebody has come or left. */
export function planNextEvent(live: LivePlatform, room: LiveRoom, afterMs = MISTAKE_MS) {
  // A clinic's patients come in whatever their doctor has come for.
  if (live.rooms.find(room.id)?.record.kind === 'visit') return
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
