import { cleanDisplayName } from '@/realtime/room/records/participants/displayNames'
import type { Fields } from '../../ground/http/fields'
import { Refusal } from '../../ground/refusal'
import { noteAbsence } from '../doors/forgetAbsentGuests'
import type { LivePlatform } from '../live'
import { staySilenced } from '../people/carryDecisions'
import { noteKeys } from '../people/idsOfPeople'
import type { PersonKey } from '../people/personKey'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { Standing } from '../rooms/roomRecords'
import type { RoomState } from '../rooms/roomState'
import type { RoomCaller } from '../socket/roomCaller'
import { readAdmissionToken, viewerIdOf } from './admissionTokens'
import type { ViewerSeat } from './Audience'

export const MAX_SEATS = 1_000
/** Leaves time to open a closed tab again, and for a background tab's rare heartbeats. */
const SEAT_LIFETIME_MS = 90_000

/**
 * Pages connect at once. In a full session, a seat whose page has not connected by then goes to
 * somebody who waits.
 */
const ARRIVAL_MS = 10_000

/** Somebody whom the door has let in to watch. */
interface Attendee extends Pick<ViewerSeat, 'id' | 'doorId' | 'viewerType'> {
  name: unknown
  email: string | null
  accountUserId: string | null
  /** The sign-in by which the account came. */
  signInId: string | null
  standing: Standing
  personKeys: readonly [PersonKey, ...PersonKey[]]
}

function placeFor({ id, email, accountUserId, signInId, standing, personKeys }: Attendee): Participant {
  return {
    person: {
      participantId: id,
      agoraUid: '',
      name: '',
      displayName: '',
      isHost: false,
      role: 'viewer',
      accountUserId,
      avatar: null,
      micMuted: true,
      callInterrupted: false,
      connectionState: 'connected',
      disconnectedAt: null,
    },
    personKey: personKeys[0],
    email,
    signInId,
    standing,
    clientSessionId: id,
    joinAttemptId: 0,
    presenterKey: '',
    forceMuteVersion: null,
    socket: null,
    cancelDeparture: null,
  }
}

function announce(
  live: LivePlatform,
  room: LiveRoom,
  name: 'joined' | 'left',
  { participant }: ViewerSeat,
  more = {},
) {
  live.platform.events.announce(`participant.${name}`, room.ownerId, {
    roomId: room.id,
    channel: room.key,
    sessionId: room.state?.sessionId,
    participantId: participant.person.participantId,
    personKey: participant.personKey,
    name: participant.person.name,
    email: participant.email,
    ...more,
  })
}

function keepSeat(live: LivePlatform, room: LiveRoom, seat: ViewerSeat) {
  seat.participant.cancelDeparture?.()
  seat.participant.cancelDeparture = live.platform.clock.after(SEAT_LIFETIME_MS, () =>
    seat.participant.socket ? keepSeat(live, room, seat) : releaseSeat(live, room, seat, 'connection_lost'),
  )
}

/** Gives an attendee a seat, or extends the one that they have. */
export function seatAttendee(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  attendee: Attendee,
): ViewerSeat {
  const { id, doorId, viewerType } = attendee
  const known = room.audience.seats.get(id)
  const seat: ViewerSeat = known ?? {
    id,
    doorId,
    viewerType,
    participant: { ...placeFor(attendee), cameAt: live.platform.clock.now() },
    serial: '',
    source: 'channel',
    isAway: false,
    expectedUntil: live.platform.clock.now() + ARRIVAL_MS,
  }
  const { person } = seat.participant
  person.name = person.displayName = cleanDisplayName(attendee.name) || 'Viewer'
  comeBack(room, seat)
  keepSeat(live, room, seat)
  if (known) return seat

  room.audience.seats.set(id, seat)
  setEntry(state.identities, id, attendee.accountUserId)
  noteKeys(state, id, attendee.personKeys)
  if (!state.admittedIds.includes(doorId)) state.admittedIds = [...state.admittedIds, doorId]
  for (const one of [id, doorId]) if (state.letInAt) delete state.letInAt[one]
  if (!attendee.standing) staySilenced(room, state, id)
  room.changed()
  announce(live, room, 'joined', seat)
  return seat
}

/**
 * An attendee who is away keeps the seat for a while, but is on no list, and hears and reads
 * nothing.
 */
export function goAway(room: LiveRoom, seat: ViewerSeat) {
  room.audience.unsubscribe(seat)
  seat.isAway = true
  room.changed()
}

export function comeBack(room: LiveRoom, seat: ViewerSeat) {
  if (!seat.isAway) return
  seat.isAway = false
  room.changed()
}

/** Frees a seat at once, with its media. */
export function releaseSeat(live: LivePlatform, room: LiveRoom, seat: ViewerSeat, reason: string) {
  if (room.audience.seats.get(seat.id) !== seat) return
  seat.participant.cancelDeparture?.()
  room.audience.unsubscribe(seat)
  room.audience.seats.delete(seat.id)
  if (room.state)
    noteAbsence(room.state, seat.doorId, seat.participant, live.platform.clock.now() - SEAT_LIFETIME_MS)
  room.changed()
  announce(live, room, 'left', seat, { reason })
}

/** Sends an attendee away. To come back, they have to ask the door again. */
export function putOffViewer(live: LivePlatform, room: LiveRoom, state: RoomState, seat: ViewerSeat) {
  room.tellOne(seat.participant, 'meeting-state:ended', undefined)
  releaseSeat(live, room, seat, 'left')
  state.admittedIds = state.admittedIds.filter((id) => id !== seat.doorId)
}

/** Frees the seats whose page has not connected in time. Otherwise a script could fill a session. */
export function releaseUnusedSeats(live: LivePlatform, room: LiveRoom) {
  const now = live.platform.clock.now()
  for (const seat of room.audience.seats.values())
    if (seat.expectedUntil !== null && seat.expectedUntil <= now)
      releaseSeat(live, room, seat, 'connection_lost')
}

/** An attendee as the caller of one of the room's handlers. */
export const asSeat = (
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  { id, participant }: ViewerSeat,
): RoomCaller => ({
  live,
  room,
  state,
  participant,
  id,
})

/** The attendee behind a request. A webinar's seat is proven by its token, that of a meeting by the secret session id. */
export function needViewer(live: LivePlatform, roomName: string, fields: Fields): RoomCaller {
  const room = live.rooms.find(roomName)?.room
  if (!room?.state) throw new Refusal(404, 'Meeting not found', { error: 'Meeting not found' })
  const seat = room.audience.seats.get(viewerIdOf(live.platform, fields.text('viewerSessionId')))
  const token = seat && readAdmissionToken(live.platform, room, seat.id, fields.text('viewerAdmissionToken'))
  if (!seat || (seat.viewerType === 'webinar' && !token)) throw noSeat()
  return asSeat(live, room, room.state, seat)
}

/**
 * The attendee who asks what is on stage. Nobody gets it who is away or in a breakout room, or waits
 * for a live stream that is off air.
 */
export function needWatching(live: LivePlatform, roomName: string, fields: Fields): RoomCaller {
  const caller = needViewer(live, roomName, fields)
  // This refusal makes the page ask for its seat again.
  if (!caller.room.audience.isPresent(caller.id)) throw noSeat()
  return caller
}

export const noSeat = () =>
  new Refusal(403, 'You have no seat in this session.', { code: 'VIEWER_ADMISSION_REQUIRED' })
