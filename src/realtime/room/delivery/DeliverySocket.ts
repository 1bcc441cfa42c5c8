/**
 * What is known about the connection to the room. Its owner keeps it on the socket, where it
 * survives server moves.
 */
export interface RoomLinkState {
  /** The room has stored this page's join on the present connection. */
  roomJoinConfirmed?: boolean
  /** The server's own connection to the room is interrupted. */
  roomLinkPaused?: boolean
  /** The room service is down. */
  roomServicePaused?: boolean
  /** Requests that wait for the connection. */
  heldRoomRequests?: Set<() => void>
  /** When the server's time was last asked for, by the monotonic clock. */
  clockAskedAt?: number
}

/** The part of a socket that deliveries use; every `HandoffSocket` fits, whatever events it knows. */
export interface DeliverySocket extends RoomLinkState {
  readonly connected: boolean
  readonly emit: (event: 'halvo:ping', payload: { t0: number }) => unknown
  readonly timeout: (ms: number) => { readonly emit: (...values: never) => unknown }
}

/** Whether the room hears this page, so that a press or a request can reach it. */
export const isInRoom = (socket: DeliverySocket): boolean => socket.connected && !!socket.roomJoinConfirmed

/** Whether the room can answer as well. */
export const isRoomLinkReady = (socket: DeliverySocket): boolean =>
  isInRoom(socket) && !socket.roomLinkPaused && !socket.roomServicePaused
