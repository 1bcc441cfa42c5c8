import type { RoomNoticeName, RoomNotices } from '@protocol/room/events'
import type { LiveRoom } from '../rooms/liveRoom'
import { WaitingRoom } from './waitingRoom'

const waitingRooms = new WeakMap<LiveRoom, WaitingRoom>()

export function waitingRoomOf(room: LiveRoom): WaitingRoom {
  const known = waitingRooms.get(room)
  if (known) return known
  const made = new WaitingRoom(() => room.changed())
  waitingRooms.set(room, made)
  return made
}

/**
 * Tells the people in the waiting room what the host announces to everybody, except those who were
 * turned away.
 */
export function tellWaiting<Name extends RoomNoticeName>(
  room: LiveRoom,
  name: Name,
  notice: RoomNotices[Name],
) {
  for (const { socket, decision } of waitingRoomOf(room).entries.values())
    if (decision?.admitted !== false) socket?.emit(name as string, notice)
}
