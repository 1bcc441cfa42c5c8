import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import type { EventRecord } from '../../events/eventRecords'
import { isDue, needsRegistration } from '../../events/eventSettings'
import {
  eventOfFirstGuest,
  isClass,
  isForVisits,
  isKeptFromPatients,
  mayExpectPatient,
} from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { countsForNext, isConnected } from '../people/presence'
import { guestsWithHosts } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { runsRoom } from '../rooms/roles'
import type { Standing } from '../rooms/roomRecords'
import type { RoomState } from '../rooms/roomState'
import { isEventAwaited } from './eventProgress'
import { hasHadAudience, isOnAir } from './kinds'

/** A host who has come for an event, on whichever page. */
export interface EventHost {
  accountUserId: string | null
  standing: Standing
  /** Has come earlier, and opens no link now. */
  isWaiting?: boolean
  /** One of the event's people comes in now. */
  isAsked?: boolean
}

/** What becomes of a room's running session when a host comes for an event. */
export type EventTurn =
  /** Somebody holds another event, and goes on. */
  | 'waits'
  /** The session becomes that of the event, with all that hosts have prepared in it. */
  | 'takes over'
  /** The same, but the people who are in it finish their call first. */
  | 'joins'
  /** The event begins with a session of its own. */
  | 'begins'

const isOf =
  ({ accountUserId }: EventHost) =>
  ({ person }: Participant) =>
    person.accountUserId === accountUserId

/** Whether a host opens an event's link while they are in the room: they know who is there. */
const opensLinkInside = ({ participants }: LiveRoom, host: EventHost): boolean =>
  !host.isWaiting && [...participants.values()].some(isOf(host))

/**
 * Whether somebody counts as a guest when a host comes for an event. A co-host who helps that host, such as
 * an interpreter who has stayed, goes along. For a colleague who opens no link in that call they are guests:
 * their talk is not taken into the next event.
 */
function isGuest(room: LiveRoom, host: EventHost, participant: Participant): boolean {
  return opensLinkInside(room, host)
    ? guestsWithHosts(room).includes(participant)
    : participant.standing === null
}

/**
 * Whether guests are in a call, or watch it. Colleagues do not count: they go on with what the host
 * has come for.
 */
function isWithGuests(live: LivePlatform, room: LiveRoom, state: RoomState, host: EventHost): boolean {
  const participants = [...room.participants.values()]
  const isOwn = isOf(host)
  // Attendees only count for a host who comes now, and sees them. Otherwise anybody could watch,
  // and so keep the next event's people outside.
  const isWatched = [...room.audience.seats.values()].some(({ participant }) => isConnected(participant))
  if (isWatched && !host.isWaiting && state.sessionType === 'meeting') return true
  // A clinic's visits follow each other by rules of their own.
  if (isForVisits(live.platform, room)) return !participants.every(isOwn)
  // After a restart, or when a network has failed, the host may be the first who is back.
  const wasCutOff = participants.some(
    (participant) => isOwn(participant) && !isConnected(participant) && !participant.isPageClosed,
  )
  const now = live.platform.clock.now()
  const isThere = (participant: Participant) =>
    isConnected(participant) || (wasCutOff && countsForNext(participant, now))
  return (
    state.sessionType === 'meeting' &&
    participants.some((participant) => isGuest(room, host, participant) && isThere(participant))
  )
}

/** Whether no guest is there, nor may be back in a moment. */
const areGuestsGone = ({ platform }: LivePlatform, room: LiveRoom): boolean =>
  !guestsWithHosts(room).some((guest) => countsForNext(guest, platform.clock.now()))

/**
 * Whether the running session must go on when a host comes for another event, such as next week's.
 * It must while it is on air, or somebody else holds it. Once its guests have left, colleagues may
 * go on with the event whose people come now, and the owner with any.
 */
function isHeld(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  host: EventHost,
  next: EventRecord,
): boolean {
  const isOwn = isOf(host)
  const isOthers = (participant: Participant) =>
    !isOwn(participant) && !isGuest(room, host, participant) && runsRoom(state, participant)
  const participants = [...room.participants.values()]
  // An audience may still wait for the host of an earlier webinar, who has closed laptop or tab instead of ending it.
  const now = live.platform.clock.now()
  const isNextDue = isDue(next, now)
  if (isOnAir(state)) return participants.some((one) => countsForNext(one, now)) || !isNextDue
  if (!participants.some(isOthers)) return false
  // Speakers who stay after a live stream are in no call.
  const mayGuestsReturn = !hasHadAudience(state) && !areGuestsGone(live, room)
  const isCall = isWithGuests(live, room, state, host) || mayGuestsReturn
  // An owner who is early must not bring the next client into a colleague's call.
  if (host.standing === 'owner') return isCall && !opensLinkInside(room, host)
  return isCall || isEventAwaited(live.platform, state) || !isNextDue
}

/**
 * Whether an event has to wait in a doctor's room. Its registrants and co-hosts would come in on the
 * patient who is there, or a class would keep out the one whom the doctor expects.
 */
function waitsForPatient(
  live: LivePlatform,
  room: LiveRoom,
  { accountUserId, isWaiting = false, isAsked = false }: EventHost,
  next: EventRecord,
): boolean {
  const { platform } = live
  const bringsOthers =
    needsRegistration(platform, next) || readWebinarSettings(next).co_host_emails.length > 0
  if (isAsked || !bringsOthers || !mayExpectPatient(platform, room)) return false
  const isKept = isKeptFromPatients(platform, room, accountUserId)
  // Doctors who open its link know who is there.
  if (!isKept && !isWaiting) return false
  const meant = eventOfFirstGuest(platform, room)
  return meant === undefined ? isKept && isClass(platform, next) : meant !== next.id
}

/** The one answer to whose turn it is in a room, as a host comes for an event, and again whenever somebody has left. */
export function eventTurnOf(
  live: LivePlatform,
  room: LiveRoom,
  host: EventHost,
  next: EventRecord,
): EventTurn {
  const { state } = room
  if (!state) return 'begins'
  if (waitsForPatient(live, room, host, next)) return 'waits'
  const isFree = !isHeld(live, room, state, host, next)
  // A host who prepares next week's event must not take the audience from colleagues who are on
  // air.
  const isTooEarly = isOnAir(state) && !isDue(next, live.platform.clock.now())
  if (isTooEarly || (state.eventId && !isFree)) return 'waits'
  if (isWithGuests(live, room, state, host)) {
    // A call after an event does not become that event again.
    return next.id === state.formerEventId ? 'waits' : 'joins'
  }
  const isAfterAnother = state.eventId !== null || hasHadAudience(state)
  if (isAfterAnother) return isFree ? 'begins' : 'joins'
  // The event's co-hosts must not get what guests have left.
  const isAfterGuests = !!state.talks?.length && (opensLinkInside(room, host) || areGuestsGone(live, room))
  return isAfterGuests ? 'begins' : 'takes over'
}
