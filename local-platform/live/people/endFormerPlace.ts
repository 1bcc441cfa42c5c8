import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { leaveRoom } from './leaveRoom'

/**
 * Ends the place of somebody whose tab the next person uses. That one's grant is still in the tab, and a
 * place that is kept for a lost connection would open with it.
 */
export function endFormerPlace(live: LivePlatform, room: LiveRoom, participantId: string) {
  const { state } = room
  const kept = room.participantOf(participantId)
  if (!state || kept?.socket) return
  if (kept) leaveRoom(live, room, kept, 'connection_lost')
  state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  room.changed()
}
