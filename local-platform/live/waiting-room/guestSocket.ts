import type { Socket } from 'socket.io'
import { recordOf } from '@protocol/fields'
import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import type { AdmissionResponse } from '@protocol/room/waitingRoom'
import { text } from '@/lib/language/text'
import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import type { Caller } from '../../accounts/users/callers'
import { holdThoseWaiting } from '../clinic/currentVisit'
import { isInClass, isOfClinic } from '../clinic/isForPatients'
import { appointmentStartOf, passVisitDoor } from '../clinic/visitDoor'
import { describeDoor, describeEntrant } from '../doors/describeEntrant'
import { type EntryRefusal, entryRefusal, REFUSAL_TEXTS } from '../doors/entryRefusal'
import { isMeetingElsewhere } from '../doors/isMeetingElsewhere'
import { isSwitchedOff } from '../doors/isSwitchedOff'
import type { LivePlatform } from '../live'
import { ownAccountOf } from '../people/ownAccount'
import { personKeysOf } from '../people/personKey'
import { pictureOf } from '../people/pictureOf'
import { isIdOfAnother } from '../people/recognise'
import { isPersonId, type LiveRoom } from '../rooms/liveRoom'
import { callerOfToken, standingOf } from '../rooms/roomRecords'
import { shortText } from '../socket/roomCaller'
import { isExpectedInside } from './findAdmission'
import { hasSameSeat, isSameBrowser, personOfGuest, proofsIn } from './guestProofs'
import { isHostOnline } from './hostPresence'
import { forgetFormerPages, forgetGuest, keepGuestForAWhile, wakeGuest } from './keptGuests'
import { isOfEvent } from './reviewWaitingRoom'
import {
  addToTalk,
  calledId,
  type GuestProofs,
  listWaitingPatients,
  type WaitingEntry,
  type WaitingRoom,
} from './waitingRoom'
import { waitingRoomOf } from './waitingRoomOf'

const guests = new WeakMap<Socket, { room: LiveRoom; entry: WaitingEntry }>()

/**
 * The ids of the Studio's pages, which everybody in the room reads. Attendees wait under their email address, or under
 * the secret by which they have their seat: a host who read that could sign in their name.
 */
const KNOWN_TO_ALL = /^(guest|user)-/

const SWITCHED_OFF = text('This room is turned off. Ask the person who shared it for help.')

interface Asking {
  room: LiveRoom
  waiting: WaitingRoom
  odId: string
  payload: Record<string, unknown>
  caller: Caller | null
  /** Has claimed a doctor's request. */
  isSpecialist: boolean
  /** Waits for a host's own word, whatever else opens the door. */
  mustWait: boolean
  appointmentId: string | undefined
  invitee: string | undefined
  /** Their place in the queue, if they have one. */
  known: WaitingEntry | undefined
}

/** Answers people who wait before a room. */
export function answerWaitingGuests(live: LivePlatform, socket: Socket) {
  socket.on('join-waiting-room', (value: unknown) => {
    const payload = recordOf(value)
    const meetingId = shortText(payload.meetingId, 128)
    const found = live.rooms.find(meetingId)
    const odId = shortText(payload.odId, 320)
    if (live.isPaused) return socket.emit('waiting-room-policy-unavailable', { meetingId })
    if (!found || !isPersonId(odId)) return socket.emit('waiting-room-join-failed', { meetingId })
    const { room, record } = found
    const caller = callerOfToken(live.platform, payload.authToken)
    const accountUserId = caller?.user.id ?? null
    const name = cleanDisplayName(payload.odName)
    const wall = passVisitDoor(live.platform, room, record, {
      participantId: odId,
      name,
      caller,
      registrationDevice: shortText(payload.registrationDevice, 128),
      invite: payload.visitInvite,
      claim: payload.warmHandoff,
    })
    const { specialist, refusal, appointmentId, invitee } = wall
    if (refusal)
      return socket.emit('admission-response', {
        admitted: false,
        eventId: `${room.sittingId}:${refusal.code}`,
        code: refusal.code,
        reason: refusal.message,
      })
    const waiting = waitingRoomOf(room)
    const proofs = proofsIn(payload, accountUserId)
    // At a clinic's tablet, the next patient may use the tab of the one before.
    const isPatients = isOfClinic(live.platform, room)
    const isTheirs = ({ guest, ...one }: WaitingEntry) =>
      one.appointmentId === appointmentId && (!isPatients || isSameName(guest.odName, payload.odName))
    const known = [...waiting.entries.values()].find((one) => isOwnEntry(odId, proofs)(one) && isTheirs(one))
    const isSpecialist = specialist !== null
    const byLink = { appointmentId, invitee }
    const standing = standingOf(caller, record)
    const person = { ...personOfGuest(live.platform, odId, proofs), standing, appointmentId }
    const mustWait = wall.mustWait || (!person.registrationId && isInClass(live.platform, room))
    const asking = { room, waiting, odId, payload, caller, isSpecialist, mustWait, ...byLink, known }
    const newcomer = {
      ...byLink,
      participantId: odId,
      personKeys: personKeysOf(person),
      name,
      isHost: standing !== null,
    }
    const entrant = describeEntrant(live, room, person)
    const facts = {
      ...entrant,
      isAdmitted: entrant.isAdmitted || (known !== undefined && isExpectedInside(live, room, known)),
      isIdentityInUse: false,
      // The waiting room does not ask for the password. The door does.
      knowsPassword: true,
      lacksAccount: record.privacyMode && !caller,
    }
    const doorRefusal = entryRefusal(facts, describeDoor(live, room, { mustWait, specialist }))
    const knocksAt = (known?.decision === null && known.guest.joinedAt) || live.platform.clock.now()
    const mustKnock = doorRefusal === 'WAITING_ROOM_REQUIRED' && !isSpecialist
    if (isIdOfAnother(room, newcomer, mustKnock ? knocksAt : null))
      return socket.emit('waiting-room-join-failed', { meetingId, reason: 'PARTICIPANT_ID_IN_USE' })
    // Somebody who has waited since an earlier event, and is back after a lost connection, still
    // waits for a host.
    const isOfRoom =
      facts.isManager ||
      facts.isAdmitted ||
      facts.isSpeaker ||
      live.isRegistered(room, proofs.registrationToken)
    const isKeptWaiting = doorRefusal === null && known?.decision === null && !isOfRoom
    const reason = isKeptWaiting ? 'WAITING_ROOM_REQUIRED' : doorRefusal
    const isClosed = reason === 'ROOM_NOT_STARTED'
    if (isClosed && isSwitchedOff(live.platform, record))
      return socket.emit('admission-response', { admitted: false, code: reason, reason: SWITCHED_OFF })
    // The page goes on asking, because the hosts may forget that they have moved the meeting, and
    // come here.
    if (isClosed && isMeetingElsewhere(live, record, shortText(payload.webinarId, 128)))
      return socket.emit('admission-response', { admitted: false, code: 'meeting_moved' })
    answerJoin(live, socket, asking, reason, meetingId)
    if (record.kind === 'visit' && listWaitingPatients(waiting).length > 1) holdThoseWaiting(room)
    live.peopleChanged.emit(room)
  })

  socket.on('get-waiting-room-host-status', (value: unknown, answer?: unknown) => {
    const meetingId = shortText(recordOf(value).meetingId, 128)
    const room = live.rooms.find(meetingId)?.room
    const meetingLocked = room?.state?.hostControls.meetingLocked ?? false
    reply(answer, { meetingId, online: room ? isHostOnline(room) : false, meetingLocked })
  })

  socket.on('get-waiting-room-chat', (_: unknown, answer?: unknown) =>
    reply(answer, guests.get(socket)?.entry.messages ?? []),
  )

  socket.on('waiting-room-chat-to-host', (value: unknown, answer?: unknown) => {
    const seat = guests.get(socket)
    const words = shortText(recordOf(value).message, 2000).trim()
    const waiting = seat && waitingRoomOf(seat.room)
    const isListed = seat !== undefined && waiting?.entries.get(seat.entry.guest.odId) === seat.entry
    // People who were turned away or put out can't write any more.
    if (!waiting || !isListed || !words || seat.entry.decision?.admitted === false)
      return reply(answer, { ok: false, message: text('You are not in the waiting room.') })
    const { guest, messages, proofs } = seat.entry
    const [personKey] = personKeysOf(personOfGuest(live.platform, guest.odId, proofs))
    if (seat.room.chatLimit.waitSeconds(personKey) > 0 || waiting.isWrittenTooMuch(words.length))
      return reply(answer, { ok: false, message: 'You are writing very quickly. Please wait a moment.' })
    seat.room.chatLimit.count(personKey)
    const message = {
      id: live.platform.records.nextId(),
      odId: guest.odId,
      message: words,
      senderName: guest.odName,
      fromHost: false,
      sentAt: new Date(live.platform.clock.now()).toISOString(),
    }
    addToTalk(messages, message)
    seat.room.changed()
    socket.emit('waiting-room-chat', message)
    const notice = { ...message, senderId: guest.odId }
    waiting.tellManagers('waiting-room-chat-from-participant', notice)
    reply(answer, { ok: true, message })
  })

  socket.on('leave-waiting-room', (_: unknown, answer?: unknown) => {
    const seat = guests.get(socket)
    stopWaiting(socket)
    if (seat) live.peopleChanged.emit(seat.room)
    reply(answer, { ok: true })
  })

  socket.on('disconnect', () => {
    const seat = guests.get(socket)
    if (seat?.entry.socket !== socket) return
    const { room, entry } = seat
    const former = entry.formerSocket?.connected ? entry.formerSocket : null
    entry.socket = former
    entry.formerSocket = null
    if (!former) keepGuestForAWhile(live, room, entry)
    // The page has stayed where it was, and may have missed what was said to the other connection.
    else if (entry.decision) former.emit('admission-response', entry.decision)
  })
}

const isSameName = (known: string, sent: unknown): boolean =>
  normalizeSpokenName(known) === normalizeSpokenName(cleanDisplayName(sent) || 'Guest')

function stopWaiting(socket: Socket) {
  const seat = guests.get(socket)
  guests.delete(socket)
  // A decision stays valid after the page has gone: the hosts wait for people whom they have let
  // in, and a refusal stands.
  if (seat?.entry.socket === socket && !seat.entry.decision) forgetGuest(seat.room, seat.entry)
}

const reply = (answer: unknown, value: unknown) => {
  if (typeof answer === 'function') answer(value)
}

function answerJoin(
  live: LivePlatform,
  socket: Socket,
  asking: Asking,
  refusal: EntryRefusal | null,
  meetingId: string,
) {
  const { room, waiting, odId, payload, known } = asking
  const say = (response: AdmissionResponse) => socket.emit('admission-response', response)
  if (refusal === 'ROOM_NOT_STARTED' || refusal === 'WEBINAR_BROADCAST_NOT_LIVE') {
    return socket.emit('waiting-room-session-pending', { meetingId })
  }
  const denial = known?.decision?.admitted === false ? known.decision : null
  if (denial && denial.eventId !== payload.retryDeniedEventId) return say(denial)
  if (refusal === 'MEETING_LOCKED') return say({ admitted: false, code: refusal })
  if (refusal === null) {
    const eventId = known?.decision?.eventId ?? `${room.sittingId}:${odId}`
    if (known) attend(live, socket, asking, known)
    return say({ admitted: true, eventId })
  }
  if (refusal !== 'WAITING_ROOM_REQUIRED') {
    return say({
      admitted: false,
      eventId: `${room.sittingId}:${refusal}`,
      code: refusal,
      reason: REFUSAL_TEXTS[refusal],
    })
  }
  // They were denied and ask again, or another page has used their admission.
  if (known?.decision) askAnew(live, waiting, known)
  const isOwn = isOwnEntry(odId, proofsIn(payload, asking.caller?.user.id ?? null))
  const former = asking.isSpecialist ? undefined : wakeGuest(waiting, payload.odName, isOwn)
  attend(live, socket, asking, known ?? former ?? newEntry(live, asking))
  socket.emit('waiting-room-join-complete', { meetingId })
}

/** An email address can be guessed: nobody gets the place and the conversation of somebody else by naming it. */
const isOwnEntry = (odId: string, shown: GuestProofs) => (one: WaitingEntry) =>
  calledId(one) === odId && (isSameBrowser(one.proofs, shown) || hasSameSeat(one.proofs, shown))

/** Back in the queue, with the conversation so far. */
function askAnew(live: LivePlatform, waiting: WaitingRoom, entry: WaitingEntry) {
  entry.decision = null
  entry.guest.admissionStatus = 'waiting'
  entry.guest.joinedAt = live.platform.clock.now()
  waiting.entries.delete(entry.guest.odId)
}

function newEntry(live: LivePlatform, asking: Asking): WaitingEntry {
  const { room, waiting, odId, payload, caller, isSpecialist } = asking
  const isPatient = !isSpecialist && room.isForPatients()
  const account = ownAccountOf(live.platform, room, { isPatient, userId: caller?.user.id })
  const isOtherId = waiting.entries.has(odId) || !KNOWN_TO_ALL.test(odId)
  return {
    guest: {
      odId: isOtherId ? live.platform.records.nextId() : odId,
      odName: 'Guest',
      odAvatar: pictureOf(live.platform, account),
      isRegistered: false,
      ...(isSpecialist && { isHandoffClaimant: true }),
      admissionStatus: 'waiting',
      joinedAt: live.platform.clock.now(),
    },
    ...(isOtherId && { claimedId: odId }),
    proofs: proofsIn(payload, caller?.user.id ?? null),
    socket: null,
    formerSocket: null,
    messages: [],
    decision: null,
  }
}

/** Joining again is normal, and keeps the place in the queue. */
function attend(
  live: LivePlatform,
  socket: Socket,
  { room, waiting, payload, mustWait, appointmentId, invitee }: Asking,
  entry: WaitingEntry,
) {
  const { odId, isRegistered: wasRegistered } = entry.guest
  // A connection stands for one guest. If another one comes by it, the former guest has left.
  if (guests.get(socket)?.entry !== entry) stopWaiting(socket)
  const isNew = waiting.entries.get(odId) !== entry
  const name = cleanDisplayName(payload.odName) || 'Guest'
  // Somebody who waits by another link may open their personal one later.
  entry.proofs.registrationToken = shortText(payload.registrationToken, 500) || entry.proofs.registrationToken
  entry.guest.isRegistered = isOfEvent(live, room, entry)
  const isChanged =
    name !== entry.guest.odName ||
    mustWait !== Boolean(entry.guest.requiresHostDecision) ||
    wasRegistered !== entry.guest.isRegistered
  entry.guest.odName = name
  entry.guest.requiresHostDecision = mustWait || undefined
  Object.assign(entry, { appointmentId, invitee })
  entry.guest.appointmentAt = appointmentStartOf(live.platform, appointmentId)
  entry.formerSocket = payload.lobbyMove ? entry.socket : null
  entry.socket = socket
  guests.set(socket, { room, entry })
  waiting.entries.set(odId, entry)
  if (isNew) forgetFormerPages(live, room, entry)
  if (isNew || isChanged) waiting.changed()
}
