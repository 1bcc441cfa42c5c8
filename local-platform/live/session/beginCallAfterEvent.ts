import type { LivePlatform } from '../live'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import { goOnAmongHosts } from './goOnWith'
import { isEventOver } from './eventProgress'
import { startSession } from './runSession'

/**
 * Hosts who have stayed after their event let somebody in: their call is a session of its own, with the hosts who are there.
 * Links, roles and admissions that the event has given to anybody else are not good for it, nor is its recording the event's.
 */
export function beginCallAfterEvent(live: LivePlatform, room: LiveRoom) {
  const { state } = room
  const record = live.rooms.find(room.id)?.record
  if (!state || !record || !isEventOver(live.platform, room)) return
  const { eventId, hostId, identities, webinarEndedAt } = state
  const staying = [...room.participants.values()].filter(({ socket }) => socket !== null)
  goOnAmongHosts(live, room, staying, () => {
    const call = startSession(live, room, {
      startedBy: identities[hostId ?? ''] ?? undefined,
      sessionName: record.name,
      sessionType: 'meeting',
      // Its people may come again, and would walk into somebody else's call.
      hostControls: { ...controlsOfRoom(record), waitingRoomEnabled: true },
    })
    // The pages of its hosts go on saying that the webinar has ended, and don't offer to start it with this guest on the air.
    return Object.assign(call, { formerEventId: eventId, webinarEndedAt })
  })
}
