import type { Socket } from 'socket.io'
import { isRecord, numberOrNull, recordOf } from '@protocol/fields'
import type { JoinPayload } from '@protocol/room/events'
import type { LivePlatform } from '../live'
import { joinAsRecorder } from '../people/joinAsRecorder'
import { joinRoom } from '../people/joinRoom'
import { leaveRoom } from '../people/leaveRoom'
import { Denied } from './denied'
import { releaseSocket, callerOf, bindSocket } from './roomSocket'

/** Pages move to another server only when both know how. */
const FLEET_HANDOFF = 2

/** What a page may say before it is in a room, and how it gets in and out. */
export function answerConnection(live: LivePlatform, socket: Socket) {
  const { clock } = live.platform

  socket.on('halvo:ping', (payload: unknown) => {
    const t0 = numberOrNull(recordOf(payload).t0)
    socket.emit('halvo:pong', { t0, tServer: clock.now(), fleetHandoff: FLEET_HANDOFF })
  })

  socket.on('meeting-state:join', (payload: unknown) => {
    if (!isRecord(payload)) return
    const join = payload as unknown as JoinPayload
    try {
      if (join.recorderReadyToken) return joinAsRecorder(live, socket, join)
      leaveFormerPlace(live, socket, join)
      bindSocket(socket, { ...joinRoom(live, socket, join), askedAs: join.meetingId })
    } catch (error) {
      if (!(error instanceof Denied)) console.error('A join failed:', error)
      const reason = error instanceof Denied ? error.reason : 'state_unavailable'
      socket.emit('meeting-state:admission-required', {
        reason,
        joinAttemptId: numberOrNull(join.joinAttemptId) ?? undefined,
      })
    }
  })

  // Nobody should wait for the answer to something that this platform does not know.
  socket.onAny((event: string, ...values: unknown[]) => {
    const answer = values.at(-1)
    if (typeof answer !== 'function' || socket.listenerCount(event) > 0) return
    answer(new Denied('not_available', 'This is not available here.').answer())
  })

  socket.on('meeting-state:media-seat-check', (payload: unknown, answer?: unknown) => {
    if (typeof answer !== 'function' || !isRecord(payload)) return
    if (payload.probe === true) return answer({ supported: true })
    const caller = callerOf(live, socket, payload.meetingId)
    if (caller) return answer({ holder: caller.participant.socket === socket })
    const isOver = !live.rooms.find(payload.meetingId)?.room.state
    answer({ holder: false, reason: isOver ? 'ended' : 'gone' })
  })

  // The join has already put the socket into the room's channel.
  socket.on('join-meeting', () => {})

  socket.on('fleet:finish-move', (...values: unknown[]) => {
    const caller = callerOf(live, socket)
    if (caller && caller.participant.socket !== socket) {
      caller.room.unsubscribeSocket(socket)
      releaseSocket(socket)
    }
    const answer = values.at(-1)
    if (typeof answer === 'function') answer({ ok: true })
  })

  socket.on('meeting-state:leave', (payload: unknown, answer?: unknown) => {
    // The page closes its connection once it is heard.
    if (typeof answer === 'function') answer({ ok: true })
    const caller = callerOf(live, socket, isRecord(payload) ? payload.meetingId : undefined)
    if (!caller || caller.participant.socket !== socket) return
    const isOnPurpose = isRecord(payload) && payload.leftOnPurpose === true
    if (isOnPurpose) caller.state.admittedIds = caller.state.admittedIds.filter((id) => id !== caller.id)
    releaseSocket(socket)
    leaveRoom(live, caller.room, caller.participant, 'left')
  })
}

/**
 * A connection stands for one person in one room. When somebody else comes in by it, the former
 * person has left.
 */
function leaveFormerPlace(live: LivePlatform, socket: Socket, { meetingId, participantId }: JoinPayload) {
  const before = callerOf(live, socket)
  if (before?.participant.socket !== socket) return
  const isSame = before.id === participantId && before.room === live.rooms.find(meetingId)?.room
  if (!isSame) leaveRoom(live, before.room, before.participant, 'left')
}
