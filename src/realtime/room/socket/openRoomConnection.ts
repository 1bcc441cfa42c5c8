import { io } from 'socket.io-client'
import type { ClientToServerEvents, ServerToClientEvents } from '@protocol/room/events'
import { API_BASE_URL } from '@/lib/settings/appParams'
import type { SocketAuthSource } from './createSocketAuthSource'
import type { SocketConnection, SocketEvents } from './HandoffSocket'
import { socketHandshakeOptions } from './handshake'

/** The socket server stands beside the API. */
export const roomServerOrigin = (): string => API_BASE_URL.replace(/\/api$/, '') || window.location.origin

/**
 * Makes a connection of its own to the room server, not connected yet: what `createHandoffSocket` opens. Without an
 * auth source it carries no credentials.
 */
export function openRoomConnection<
  Heard extends SocketEvents = ServerToClientEvents,
  Sent extends SocketEvents = ClientToServerEvents,
>(authSource?: SocketAuthSource): SocketConnection<Heard, Sent> {
  const options = { ...socketHandshakeOptions(authSource), autoConnect: false, forceNew: true }
  return io(roomServerOrigin(), options) as unknown as SocketConnection<Heard, Sent>
}
