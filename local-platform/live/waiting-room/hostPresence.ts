/*
 * Works out whether a connected owner or admin is in the room, and tells the waiting guests when
 * that answer changes.
 */
import { isConnected } from '../people/presence'
import type { LiveRoom } from '../rooms/liveRoom'
import { waitingRoomOf } from './waitingRoomOf'

export const isHostOnline = (room: LiveRoom) =>
  [...room.participants.values()].some(
    (one) => isConnected(one) && (one.person.role === 'owner' || one.person.role === 'admin'),
  )

/** Tells the people who wait whether anybody is there to let them in. */
export function tellHostPresence(room: LiveRoom) {
  const waiting = waitingRoomOf(room)
  const online = isHostOnline(room)
  // If a second admin joins while one is connected, the answer stays true and nothing is sent.
  if (online === waiting.wasHostOnline) return
  waiting.wasHostOnline = online
  for (const { socket } of waiting.entries.values())
    socket?.emit('host-status', { meetingId: room.key, online })
}
