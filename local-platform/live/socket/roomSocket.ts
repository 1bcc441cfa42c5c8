import type { Socket } from 'socket.io'
import { isRecord, numberOrNull } from '@protocol/fields'
import type { ActionDelivery, RoomNoticeName, RoomRequestName } from '@protocol/room/events'
import { hasClosedPage } from '../../ground/sockets/closedPages'
import { viewerSeatOf } from '../audience/viewerSocket'
import { wasForFormerPatient } from '../clinic/currentVisit'
import type { LivePlatform } from '../live'
import { loseLink } from '../people/leaveRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { atPace } from './atPace'
import { Denied, refusalOf } from './denied'
import { sessionChanged } from './onceOnly'
import type { Handlers, RoomCaller } from './roomCaller'

type Answer = (reply: unknown) => void
type Handle = (payload: unknown, caller: RoomCaller) => unknown

interface JoinedSocket {
  room: LiveRoom
  participant: Participant
  /** What the page calls the room. */
  askedAs: string
}

const joined = new WeakMap<Socket, JoinedSocket>()

export const bindSocket = (socket: Socket, seated: JoinedSocket) => joined.set(socket, seated)
export const releaseSocket = (socket: Socket) => joined.delete(socket)

/** The seat of a socket, while its person has a place in the running session. */
export function callerOf(live: LivePlatform, socket: Socket, meetingId?: unknown): RoomCaller | null {
  const seated = joined.get(socket)
  if (!seated) return null
  const { room, askedAs } = seated
  const participant = room.participantOf(seated.participant.person.participantId)
  if (!participant || !room.state || !room.isSocketOf(participant, socket)) return null
  if (participant.clientSessionId !== seated.participant.clientSessionId) return null
  if (meetingId !== undefined && meetingId !== askedAs && meetingId !== room.key && meetingId !== room.id)
    return null
  return { live, room, state: room.state, participant, id: participant.person.participantId }
}

/** Requests that want no acknowledgement are refused by these events. */
const REFUSED_AS: Partial<Record<RoomRequestName, RoomNoticeName>> = {
  'meeting-state:chat-message': 'meeting-state:chat-message-rejected',
  'meeting-state:hand-raise': 'meeting-state:hand-raise-rejected',
  'meeting-state:end': 'meeting-state:end-rejected',
}

/** Answers what pages in a room ask for. */
export function answerRoomRequests(live: LivePlatform, socket: Socket, handlers: Handlers) {
  for (const [name, handle] of Object.entries(handlers) as [RoomRequestName, Handle][]) {
    socket.on(name, (payload: unknown, answer?: unknown) => {
      const reply = typeof answer === 'function' ? (answer as Answer) : null
      return (reply ? carryOutAndStore : carryOut)(live, socket, name, payload, handle).then(
        (result) => reply?.(result ?? { ok: true }),
        (error: unknown) => {
          const refusal = refusalOf(error)
          if (reply) return reply(refusal.answer())
          const { reason, details } = refusal
          socket.emit(REFUSED_AS[name] ?? 'meeting-state:action-denied', { reason, code: reason, ...details })
        },
      )
    })
  }
  socket.on('disconnect', () => {
    const caller = callerOf(live, socket)
    if (caller?.participant.socket !== socket) return
    caller.participant.isPageClosed = hasClosedPage(socket)
    loseLink(live, caller.room, caller.participant)
  })
}

/** Stores the room with each acknowledged request, even if its handler does not call `changed`. */
const storing =
  (handle: Handle): Handle =>
  (payload, caller) => {
    caller.room.changed()
    const result = handle(payload, caller)
    return result instanceof Promise ? result.finally(() => caller.room.changed()) : result
  }

const unavailable = () => new Denied('state_unavailable', '', { retryable: true })

/**
 * While a room cannot be stored, it confirms nothing and takes on no more. Pages ask again, as
 * after a lost answer.
 */
async function carryOutAndStore(
  live: LivePlatform,
  socket: Socket,
  name: RoomRequestName,
  payload: unknown,
  handle: Handle,
) {
  const room = (joined.get(socket) ?? viewerSeatOf(live, socket, name))?.room
  const { records } = live.platform
  if (records.isLate) throw unavailable()
  if (room && live.rooms.isBehind(room)) {
    // Waits for the end of the running transaction. Within it, one cannot tell whether the room can
    // be stored.
    await Promise.resolve()
    if (!live.rooms.ensureStored(room)) throw unavailable()
  }
  const result = await records.transaction(() => carryOut(live, socket, name, payload, storing(handle)))
  if (room && !live.rooms.ensureStored(room)) throw unavailable()
  return result
}

async function carryOut(
  live: LivePlatform,
  socket: Socket,
  name: RoomRequestName,
  payload: unknown,
  handle: Handle,
): Promise<unknown> {
  if (!isRecord(payload)) throw new Denied('invalid')
  const caller = callerOf(live, socket, payload.meetingId) ?? viewerSeatOf(live, socket, name)
  // Pages ask again after "not_joined": the join may still be under way.
  if (!caller) throw new Denied('not_joined', 'You are not in this room.', { retryable: true })
  if (live.isPaused) throw unavailable()
  const { actionDelivery } = payload
  const change = () => atPace(caller, name, () => handle(payload, caller))
  if (!isDelivery(actionDelivery)) return change()
  return caller.room.presses.run(caller.id, actionDelivery, caller.state.sessionId, () => {
    if (wasForFormerPatient(caller, numberOrNull(actionDelivery.issuedAt))) throw sessionChanged()
    return change()
  })
}

const isDelivery = (value: unknown): value is ActionDelivery =>
  isRecord(value) && typeof value.id === 'string' && value.id !== ''
