import type { Socket } from 'socket.io'
import { type AnyRecord, recordOf } from '@protocol/fields'
import type { RoomRequestName } from '@protocol/room/events'
import { isViewerId, type ViewerJoinAck } from '@protocol/room/viewers'
import { isSentAway } from '../breakouts/breakoutAssignments'
import { readableMessages, shownOnStage } from '../chat/readableMessages'
import { isClosedToAudience } from '../clinic/isForPatients'
import { type AdmissionGrant, readGrant } from '../doors/admissionGrants'
import { standingIn } from '../doors/identifyAsker'
import { isGrantGood } from '../doors/isGrantGood'
import type { LivePlatform } from '../live'
import { callerOfGrant } from '../people/identifyEntrant'
import { personKeysOf } from '../people/personKey'
import type { LiveRoom } from '../rooms/liveRoom'
import { callerOfToken, type Standing } from '../rooms/roomRecords'
import { emptySurface, type RoomState, stageOf } from '../rooms/roomState'
import { isRehearsal } from '../session/kinds'
import { Denied } from '../socket/denied'
import { type RoomCaller, shortText } from '../socket/roomCaller'
import { readAdmissionToken, viewerIdOf } from './admissionTokens'
import { isOnContract, type ViewerSeat } from './Audience'
import { asSeat, comeBack, goAway, MAX_SEATS, releaseSeat, seatAttendee } from './seats'
import { viewerStateOf } from './viewerState'

/** The room's requests that an attendee may send. Each handler still checks its own rights. */
const OPEN_TO_VIEWERS = new Set<RoomRequestName>([
  'meeting-state:chat-message',
  'meeting-state:message-delete',
  'meeting-state:reaction',
  'meeting-state:web-overlay-token',
  'oxa:sync',
  'oxa:edit',
  'checkout:bind-order',
  'checkout:host-notice',
])

/** A page that is still open has reconnected within this time. */
const LINK_KEPT_MS = 10_000

const watchers = new WeakMap<Socket, { room: LiveRoom; seat: ViewerSeat }>()

/** The attendee behind a socket, for a request that attendees may send. */
export function viewerSeatOf(
  live: LivePlatform,
  socket: Socket,
  request: RoomRequestName,
): RoomCaller | null {
  const { room, seat } = watchers.get(socket) ?? {}
  const isSeated = room?.state && seat?.participant.socket === socket && OPEN_TO_VIEWERS.has(request)
  return isSeated && room.state ? asSeat(live, room, room.state, seat) : null
}

interface Joining {
  room: LiveRoom
  state: RoomState
  payload: AnyRecord
  standingOf: (known: Pick<AdmissionGrant, 'accountUserId' | 'signInId'>) => Standing
}

/** A meeting's attendees have no admission token. The grant of its door gives them a seat. */
function seatByGrant(
  live: LivePlatform,
  { room, state, payload, standingOf }: Joining,
  id: string,
): ViewerSeat {
  const grant = readGrant(live.platform, payload.admissionGrant)
  // A grant that was made for a seat serves its media only. It knows no sign-in, and would outlast
  // the seat.
  const isOfSeat = grant !== null && isViewerId(grant.participantId)
  if (!grant || isOfSeat || grant.participantId !== payload.viewerSessionId)
    throw new Denied('admission_required')
  const standing = standingOf(grant)
  if (!isGrantGood(live, room, grant, standing)) throw new Denied('door_changed')
  const { seats } = room.audience
  if (!seats.has(id) && seats.size >= MAX_SEATS) throw new Denied('admission_unavailable')
  const { participantId: doorId, accountUserId, signInId = null } = grant
  const personKeys = personKeysOf(grant)
  const account = { accountUserId, signInId, standing }
  const attendee = { id, doorId, ...account, personKeys, name: payload.name, email: null }
  const seat = seatAttendee(live, room, state, { ...attendee, viewerType: 'meeting' })
  seat.participant.person.agoraUid = grant.agoraUid
  return seat
}

function findSeat(live: LivePlatform, joining: Joining): ViewerSeat {
  const { room, payload } = joining
  const id = viewerIdOf(live.platform, shortText(payload.viewerSessionId, 128))
  if (!readAdmissionToken(live.platform, room, id, payload.admissionToken))
    return seatByGrant(live, joining, id)
  const seat = room.audience.seats.get(id)
  if (!seat) throw new Denied('door_changed')
  return seat
}

function describeRoom({ room, state }: Joining, seat: ViewerSeat): ViewerJoinAck {
  const { elements: _, revision: __, ...surface } = stageOf(state, '')
  const { activeSceneId, activeLayout, activeSceneCanvasItems, activeSceneBackgroundUrl } = state
  const featured = state.messages.find(({ id }) => id === state.featuredMessageId)
  return {
    ok: true,
    viewerType: seat.viewerType,
    participantId: seat.id,
    sessionId: state.sessionId,
    sessionType: state.sessionType,
    isLaunchedStream: state.isLaunchedStream,
    webinarLaunchedAt: state.webinarLaunchedAt,
    canModerateChat: seat.participant.standing !== null,
    oxa: state.oxa,
    stageLayout: state.stageLayout,
    featuredComment: featured ? shownOnStage(featured) : null,
    featuredCommentUpdatedAt: state.featuredCommentUpdatedAt,
    viewerState: viewerStateOf(room, state),
    scene: { activeSceneId, activeLayout, activeSceneCanvasItems, activeSceneBackgroundUrl },
    surface: {
      ...surface,
      contractShare: null,
      annotation: isOnContract(surface.annotation) ? emptySurface().annotation : surface.annotation,
    },
  }
}

function join(live: LivePlatform, socket: Socket, payload: AnyRecord, answer: (ack: ViewerJoinAck) => void) {
  if (live.isPaused) throw new Denied('admission_unavailable')
  const found = live.rooms.find(payload.meetingId)
  const state = found?.room.state
  if (!found || !state) throw new Denied('door_changed')
  const { room } = found
  // Patients have no audience, and nobody with them would see one.
  if (isClosedToAudience(live.platform, room)) throw new Denied('door_changed')
  const signedIn = callerOfToken(live.platform, payload.authToken)
  const standingOf: Joining['standingOf'] = (known) =>
    standingIn(live, found, callerOfGrant(live, known, signedIn))
  const joining = { room, state, payload, standingOf }
  const seat = findSeat(live, joining)
  const { signInId, person } = seat.participant
  const standing = standingOf({ accountUserId: person.accountUserId ?? null, signInId })
  // While a live stream is off air, its page waits at the door.
  if (!standing && isRehearsal(state)) throw new Denied('door_changed')
  if (!standing && isSentAway(room, state.personKeys[seat.id])) {
    goAway(room, seat)
    // The page asks again, and gets in once the person has left the breakout room.
    throw new Denied('admission_unavailable')
  }
  if (room.joinsTooOften(seat.participant.personKey)) throw new Denied('admission_unavailable')

  if (watchers.get(socket)?.seat !== seat) stopWatching(socket)
  // A copied tab has the same session id, and takes the seat from the first tab. A page that only
  // lost its connection does not get this notice.
  if (seat.participant.socket !== socket)
    seat.participant.socket?.emit('viewer:seat-revoked', { reason: 'opened-elsewhere' })
  seat.participant.standing = standing
  comeBack(room, seat)
  room.audience.subscribe(seat, socket)
  watchers.set(socket, { room, seat })
  answer(describeRoom(joining, seat))
  const messages = readableMessages(room, seat.id)
  socket.emit('meeting-state:chat-history-sync', { meetingId: room.key, messages })
}

/**
 * Disconnects the Viewers of people in breakout rooms. Otherwise they could see the main room on a
 * second page.
 */
export function followThoseSentAway(live: LivePlatform) {
  live.rooms.followChanges((room) => {
    for (const { id, participant } of room.audience.seats.values())
      if (participant.socket && !participant.standing && isSentAway(room, room.state?.personKeys[id]))
        // Closing only the connection makes the page come back by itself.
        participant.socket.conn.close()
  })
}

function stopWatching(socket: Socket) {
  const watching = watchers.get(socket)
  watchers.delete(socket)
  if (watching?.seat.participant.socket !== socket) return null
  watching.room.audience.unsubscribe(watching.seat)
  return watching
}

/** Answers the Viewer's own events. */
export function answerViewers(live: LivePlatform, socket: Socket) {
  socket.on('meeting-state:viewer-join', (payload: unknown, answer?: unknown) => {
    if (typeof answer !== 'function') return
    try {
      join(live, socket, recordOf(payload), answer as (ack: ViewerJoinAck) => void)
    } catch (error) {
      if (!(error instanceof Denied)) throw error
      answer({ ok: false, reason: error.reason })
    }
  })

  // Nothing to do: a seat lasts as long as its socket, whichever grant the page holds.
  socket.on('viewer:seat-renewed', () => {})

  socket.on('viewer:leave', () => {
    const left = stopWatching(socket)
    // A webinar's seat is freed by the request to leave, which brings its token.
    if (left?.seat.viewerType === 'meeting') releaseSeat(live, left.room, left.seat, 'left')
  })

  socket.on('disconnect', () => {
    const left = stopWatching(socket)
    if (left?.seat.viewerType !== 'meeting') return
    const { room, seat } = left
    live.platform.clock.after(LINK_KEPT_MS, () => {
      if (room.audience.seats.get(seat.id) === seat && !seat.participant.socket) goAway(room, seat)
    })
  })
}
