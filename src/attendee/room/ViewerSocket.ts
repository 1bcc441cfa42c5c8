/*
 * Describes and opens the attendee's room socket, which carries the room's common events and the
 * viewer's own. The handoff socket is given a function that opens a connection, not a finished
 * one, so it decides when to call it.
 */
import type { ClientToServerEvents, ServerToClientEvents } from '@protocol/room/events'
import type { ViewerNotices, ViewerClientEvents } from '@protocol/room/viewers'
import type { RoomLinkState } from '@/realtime/room/delivery/DeliverySocket'
import { createHandoffSocket } from '@/realtime/room/socket/createHandoffSocket'
import type { SocketAuthSource } from '@/realtime/room/socket/createSocketAuthSource'
import type { HandoffSocket } from '@/realtime/room/socket/HandoffSocket'
import { openRoomConnection } from '@/realtime/room/socket/openRoomConnection'

/**
 * Intersections, so that event names from either half are accepted.
 */
type Heard = ServerToClientEvents & ViewerNotices
type Sent = ClientToServerEvents & ViewerClientEvents

/** The room socket with the Viewer's own events. */
export interface ViewerSocket extends HandoffSocket<Heard, Sent>, RoomLinkState {}

/** Makes one that is not connected yet. */
export const openViewerSocket = (authSource: SocketAuthSource): ViewerSocket =>
  createHandoffSocket<Heard, Sent>(() => openRoomConnection(authSource))
