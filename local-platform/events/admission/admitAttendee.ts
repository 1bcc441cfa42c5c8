import { isWebinarLikeSessionType } from '@protocol/roles'
import type { Caller } from '../../accounts/users/callers'
import type { Fields } from '../../ground/http/fields'
import { badRequest, Refusal } from '../../ground/refusal'
import { readAdmissionToken, sealAdmissionToken, viewerIdOf } from '../../live/audience/admissionTokens'
import { MAX_SEATS, releaseUnusedSeats, seatAttendee } from '../../live/audience/seats'
import { describeDoor, describeEntrant } from '../../live/doors/describeEntrant'
import { type EntryRefusal, entryRefusal, REFUSAL_TEXTS } from '../../live/doors/entryRefusal'
import { formerRegistrationOf } from '../../live/doors/formerRegistration'
import { isSwitchedOff } from '../../live/doors/isSwitchedOff'
import { takeRegistrationSeat } from '../../live/doors/registrationSeats'
import { opensWithPassword } from '../../live/doors/roomPassword'
import type { LivePlatform } from '../../live/live'
import { deviceMarkOf, personKeysOf } from '../../live/people/personKey'
import { provedEmailOf } from '../../live/people/provedEmail'
import { type Standing, standingOf } from '../../live/rooms/roomRecords'
import { isPaused, plannedKindOf } from '../../live/session/kinds'
import { findAdmission, wasInsideAs } from '../../live/waiting-room/findAdmission'
import { proofsIn } from '../../live/waiting-room/guestProofs'
import { arrived } from '../../live/waiting-room/reviewWaitingRoom'
import { calledId } from '../../live/waiting-room/waitingRoom'
import { waitingRoomOf } from '../../live/waiting-room/waitingRoomOf'
import { sessionsIn } from '../eventRecords'
import { hasWaitingRoom, readRegistrationSettings } from '../eventSettings'
import { chooseSource } from './chooseSource'
import { broadcastStatusOf, findAskedEvent, webinarEnded } from './findAskedEvent'
import { joinQueue } from './seatQueue'

const HEARTBEAT_SECONDS = 20

interface Asking extends ReturnType<typeof findAskedEvent> {
  live: LivePlatform
  body: Fields
  id: string
  accountUserId: string | null
  standing: Standing
  /** The page was admitted before, and has sent its token. */
  wasAdmitted: boolean
}

const refusal = ({ room }: Asking, status: number, code: string, message: string) =>
  new Refusal(status, message, { code, roomId: room.key })

/**
 * The host's decision in the waiting room. Attendees without an address wait there under their
 * viewer session id.
 */
function findDecision({ live, room, body, id, accountUserId }: Asking) {
  const entry = [...waitingRoomOf(room).entries.values()].find(
    (one) =>
      calledId(one) === body.text('viewerSessionId') &&
      one.proofs.registrationDevice === body.text('registrationDevice'),
  )
  if (entry?.decision?.admitted) entry.enteredAs ??= id
  return findAdmission(live, room, id, proofsIn(body.all, accountUserId))
}

function findRegistrationId(
  { live, room, event, body, id, standing, accountUserId }: Asking,
  wasInside: boolean,
) {
  const held = room.state?.eventId
  // While the room holds another event, a registration for this one doesn't admit anybody.
  if (standing || (event && held && held !== event.id)) return null
  const registrationToken = body.text('registrationToken')
  const visitor = { registrationToken, webinarId: event?.id ?? '', wasInside, accountUserId }
  return live.registrationOf(room, visitor) ?? formerRegistrationOf(room, id)
}

function needRegistrationSeat(asking: Asking, registrationId: string) {
  const { live, room, body, id, wasAdmitted } = asking
  const holder = room.state?.seats[registrationId]?.participantId
  if (holder === id) return
  const wish = {
    registrationId,
    participantId: id,
    device: body.text('registrationDevice'),
    switchTo: body.text('registrationSwitch'),
    switchBackPress: body.text('registrationSwitchBack'),
    isFreshEntry: !wasAdmitted,
  }
  // A page that has lost its seat goes on sending heartbeats. These must not take the seat back.
  const hasLostIt = wasAdmitted && !!holder && !wish.switchBackPress
  if (hasLostIt || !takeRegistrationSeat(live, room, wish))
    throw refusal(asking, 409, 'REGISTRATION_SEAT_IN_USE', 'Your seat is in use on another device.')
}

/**
 * Registered people already have a place, because each registration was counted. The team needs
 * none. All others share the event's places.
 * In a meeting, attendees who only watch count for the limit of participants that its host has set.
 */
function countFreeSeats({ live, room, event, standing }: Asking, registrationId: string | null): number {
  if (standing) return MAX_SEATS - room.audience.seats.size
  const { eventId, sessionType, hostControls } = room.state ?? {}
  // The plain link of the room names no event.
  const shown = event ?? sessionsIn(live.platform).get(eventId ?? '')
  const limits = [MAX_SEATS]
  if (shown && !registrationId) limits.push(readRegistrationSettings(shown).capacity || MAX_SEATS)
  if (hostControls?.maxParticipants !== undefined && !isWebinarLikeSessionType(sessionType))
    limits.push(hostControls.maxParticipants - room.participants.size)
  return Math.min(...limits) - room.audience.seats.size
}

/** Some refusals have other codes for attendees' pages. */
const CALLED_HERE: Partial<Record<EntryRefusal, string>> = {
  WAITING_ROOM_REQUIRED: 'WEBINAR_WAITING_ROOM_REQUIRED',
  ROOM_NOT_STARTED: 'WEBINAR_BROADCAST_NOT_LIVE',
}

/**
 * A room's own waiting room is only for meetings. Viewers of a live stream wait only if the event
 * has a waiting room.
 */
function doorOf({ live, room, record, event }: Asking) {
  const door = describeDoor(live, room)
  if (!event || event.id !== room.state?.eventId || door.isLocked) return door
  const isStream = plannedKindOf(live.platform, event.id) === 'livestream'
  return isStream && record.waitingRoomEnabled && !hasWaitingRoom(event)
    ? { ...door, hasWaitingRoom: false }
    : door
}

/** Throws unless this person may watch now, or may as soon as the broadcast begins. */
function passDoor(asking: Asking) {
  const { live, room, record, event, body, id, accountUserId, standing, wasAdmitted } = asking
  const status = broadcastStatusOf(live.platform, room, event)
  // An interrupted live stream may continue, for example on another channel. Its viewers wait for
  // that.
  const mayGoOn = room.state?.sessionType === 'livestream' && (!event || room.state.eventId === event.id)
  if (status === 'ended' || (status === 'waiting' && wasAdmitted && !mayGoOn)) throw webinarEnded(event)

  // An old token proves nothing. Only the running session knows who was inside.
  const { isAdmitted, isByRule, spend } = findDecision(asking)
  const isKnown = !!standing || (room.state !== null && wasInsideAs(room.state, id, accountUserId))
  if (record.privacyMode && !accountUserId && !isKnown)
    throw refusal(asking, 403, 'PRIVACY_AUTH_REQUIRED', REFUSAL_TEXTS.PRIVACY_AUTH_REQUIRED)
  if (!isKnown && !opensWithPassword(live.platform, record, body.text('roomPasswordToken')))
    throw refusal(asking, 403, 'ROOM_PASSWORD_REQUIRED', REFUSAL_TEXTS.ROOM_PASSWORD_REQUIRED)

  const registrationId = findRegistrationId(asking, isAdmitted && !isByRule)
  const device = deviceMarkOf(live.platform, body.text('registrationDevice'))
  const person = { participantId: id, accountUserId, standing, registrationId, device }
  const door = doorOf(asking)
  const entrant = describeEntrant(live, room, { ...person, hasToKnock: door.hasWaitingRoom })
  const reason = entryRefusal({ ...entrant, isAdmitted, isIdentityInUse: false, knowsPassword: true }, door)
  const isPutOut = entrant.isBanned || entrant.removedForMs > 0
  if (reason && (status === 'live' || isPutOut)) {
    throw refusal(asking, 403, CALLED_HERE[reason] ?? reason, REFUSAL_TEXTS[reason])
  }
  return {
    state: status === 'live' ? room.state : null,
    personKeys: personKeysOf(person),
    registrationId,
    spend,
  }
}

/** The answer for somebody who has to wait, or null if they can have a seat. */
function findWait(asking: Asking, isLive: boolean, registrationId: string | null) {
  const { live, room, record, body, id } = asking
  if (isLive && room.audience.seats.has(id)) return null
  const { ahead, waitingPass } = joinQueue(live.platform, room, id, body.text('viewerWaitingPass'))
  const isSeatFree = () => ahead < countFreeSeats(asking, registrationId)
  if (isLive && !isSeatFree()) releaseUnusedSeats(live, room)
  if (isLive && isSeatFree()) {
    // Leaves the queue now. If they are refused later, nobody behind them has to wait.
    room.audience.queue.delete(id)
    return null
  }
  const code = isLive ? 'WEBINAR_CAPACITY_REACHED' : 'WEBINAR_BROADCAST_NOT_LIVE'
  const isOff = room.state === null && isSwitchedOff(live.platform, record)
  const isOffAir = room.state !== null && isPaused(room.state)
  const answer = { admitted: false as const, status: 'waiting', code, waitingPass, roomId: room.key }
  if (isOff) return { ...answer, reason: 'room_switched_off' }
  return isOffAir ? { ...answer, reason: 'stream_paused' } : answer
}

function readAsking(live: LivePlatform, name: string, body: Fields, caller: Caller | null): Asking {
  const viewerSessionId = body.text('viewerSessionId')
  if (!viewerSessionId || viewerSessionId.length > 128) throw badRequest('The request names no viewer.')
  const link = { webinarId: body.text('webinarId'), registrationToken: body.text('registrationToken') }
  const found = findAskedEvent(live, name, link)
  const id = viewerIdOf(live.platform, viewerSessionId)
  return {
    ...found,
    live,
    body,
    id,
    accountUserId: caller?.user.id ?? null,
    standing: standingOf(caller, found.record),
    wasAdmitted: !!readAdmissionToken(live.platform, found.room, id, body.text('viewerAdmissionToken')),
  }
}

/** Answers an attendee who asks to watch, for the first time or as a heartbeat. Refusals are thrown. */
export function admitAttendee(live: LivePlatform, name: string, body: Fields, caller: Caller | null) {
  const { platform } = live
  const asking = readAsking(live, name, body, caller)
  const { room, event, id, accountUserId, standing } = asking
  const { state, personKeys, registrationId, spend } = passDoor(asking)
  const wait = findWait(asking, state !== null, registrationId)
  if (wait || !state) return { admitted: false, ...wait }

  if (registrationId) needRegistrationSeat(asking, registrationId)
  spend()
  const email = provedEmailOf(live, caller?.user, registrationId)
  const account = { accountUserId, signInId: caller?.signIn.id ?? null, standing }
  const attendee = { id, doorId: id, ...account, personKeys, email, name: body.text('name') }
  const seat = seatAttendee(live, room, state, { ...attendee, viewerType: 'webinar' })
  arrived(live, room, id)
  seat.serial = platform.records.nextId()
  return {
    admitted: true,
    status: 'live',
    admissionToken: sealAdmissionToken(platform, room, seat),
    roomId: room.key,
    webinarId: event?.id ?? state.eventId,
    heartbeatSeconds: HEARTBEAT_SECONDS,
    playbackUrl: chooseSource(platform, room, seat),
  }
}
