import type { WaitingRoomClientEvents, WaitingRoomServerEvents } from '@protocol/room/waitingRoom'
import { createHandoffSocket } from '@/realtime/room/socket/createHandoffSocket'
import type { SocketConnection, HandoffSocket } from '@/realtime/room/socket/HandoffSocket'
import { watchSocketOnlineState } from '@/realtime/room/socket/watchSocketOnlineState'

const RECONNECT_MS = 100
const RECONNECT_SPREAD_MS = 400
const RELEASE_DELAYED_MS = 5_000

export type WaitingRoomConnection = SocketConnection<WaitingRoomServerEvents, WaitingRoomClientEvents>

/** Facts about the connection that must survive a move to another server. */
interface WaitingRoomLink {
  /** The server is shutting down. The page has left it, and has no place on another one yet. */
  releaseMoving?: boolean
  /** The room service is down: requests wait. */
  roomServicePaused?: boolean
  /** The server took this connection for a manager's. */
  hostChecked?: boolean
  /** The server refused this person as a manager for good. */
  hostRefused?: boolean
  /** Moves to another server; false when the owner cannot move now. */
  moveLobbyOnRelease?: (fallback?: () => void) => boolean
  cancelReleaseMove?: () => void
}

export type WaitingRoomSocket = HandoffSocket<WaitingRoomServerEvents, WaitingRoomClientEvents> &
  WaitingRoomLink

export interface WaitingRoomSocketOptions {
  /** Whether the page still has a place to take along. */
  canMove?: () => boolean
  open: () => WaitingRoomConnection
}

/** A waiting room's own socket, for guests and hosts alike. It connects at once, and leaves a draining server. */
export function createWaitingRoomSocket({
  canMove = () => true,
  open,
}: WaitingRoomSocketOptions): WaitingRoomSocket {
  const socket: WaitingRoomSocket = createHandoffSocket(open)
  let delayed: ReturnType<typeof setTimeout> | undefined
  let reconnect: ReturnType<typeof setTimeout> | undefined

  const endReleaseMove = () => {
    clearTimeout(delayed)
    socket.releaseMoving = false
  }
  const releaseMove = () => {
    if (!socket.connected || socket.releaseMoving) return
    socket.releaseMoving = true
    delayed = setTimeout(() => {
      socket.releaseMoving = false
      socket.raise('release:delayed')
    }, RELEASE_DELAYED_MS)
    socket.disconnect()
    reconnect = setTimeout(() => socket.connect(), RECONNECT_MS + Math.random() * RECONNECT_SPREAD_MS)
  }
  socket.cancelReleaseMove = () => {
    clearTimeout(delayed)
    clearTimeout(reconnect)
  }

  socket.on('waiting-room-join-complete', endReleaseMove)
  socket.on('waiting-room-session-pending', endReleaseMove)
  socket.on('admission-response', endReleaseMove)
  socket.on('waiting-room-update', ({ type }) => {
    if (type === 'initial-list') endReleaseMove()
  })
  socket.on('server:draining', ({ handoff, reason }) => {
    if (!canMove()) return
    if (reason === 'room_unavailable') {
      // Moving helps only if another server has a room service that works. `handoff` says that
      // there is one.
      if (handoff && socket.roomServicePaused) socket.moveLobbyOnRelease?.()
    } else if (!handoff || !socket.moveLobbyOnRelease?.(releaseMove)) releaseMove()
  })

  watchSocketOnlineState(socket)
  socket.on('handoff:promoted', () => watchSocketOnlineState(socket))
  socket.connect()
  return socket
}
