import { releaseHeldRoomRequests } from '../../delivery/emitRoomRequest'
import type { SocketConnection } from '../../socket/HandoffSocket'
import { recordServerClockSample } from '../../socket/serverClock'
import type { RoomCore } from '../RoomCore'
import type { Joining } from './Joining'
import { makeJoinPayload } from './joinPayload'
import { Timer } from './Timer'

/** The lowest version that can move. Older servers close the connection that a move needs. */
const LEAST_HANDOFF = 2
const AWAY_MS = 100
const AWAY_SPREAD_MS = 400

/** Leaves a server that is about to stop: over a second connection, so that nobody notices, else by reconnecting. */
export function followServerMoves(room: RoomCore, joining: Joining, isDegraded: () => boolean): void {
  const { socket } = room
  const away = new Timer(room.stay)

  const reconnect = () => {
    socket.disconnect()
    away.start(AWAY_MS + Math.random() * AWAY_SPREAD_MS, () => socket.connect())
  }

  const joinOn = (fresh: SocketConnection, joinAttemptId: number) => {
    fresh.once('halvo:pong', ({ fleetHandoff, tServer, t0 }) => {
      if (fleetHandoff < LEAST_HANDOFF || !room.isLive()) {
        fresh.disconnect()
        return
      }
      recordServerClockSample(tServer, t0)
      const retainRoomState = !socket.roomServicePaused
      fresh.emit('meeting-state:join', { ...makeJoinPayload(room, joinAttemptId), retainRoomState })
    })
    fresh.emit('halvo:ping', { t0: Date.now() })
  }

  const move = async (): Promise<boolean> => {
    const joinAttemptId = joining.takeNumber()
    const wasDegraded = isDegraded()
    const hasMoved = await socket.handoff({
      allowed: room.isLive,
      join: (fresh) => joinOn(fresh, joinAttemptId),
      ready: (event, first) =>
        event === 'meeting-state:join-saved' &&
        (first as { joinAttemptId?: number } | undefined)?.joinAttemptId === joinAttemptId,
      promote: () => joining.moveTo(joinAttemptId),
    })
    if (hasMoved) releaseHeldRoomRequests(socket)
    if (hasMoved && wasDegraded && isDegraded()) void room.refreshSnapshot('reconnect')
    return hasMoved
  }

  socket.on('server:draining', ({ handoff, reason }) => {
    // With this reason, only pages in a waiting room move to another server.
    if (!room.isLive() || reason === 'room_unavailable') return
    if (handoff) socket.moveOnRelease({ allowed: room.isLive, attempt: move, fallback: reconnect })
    else reconnect()
  })
}
