import type { Live } from '../live'
import { passHostOn } from '../people/changeHost'
import { standingOfAccount } from '../people/standingOfAccount'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import { goOnWith } from './goOnWith'
import { isEventOver } from './isEventOver'
import { startSession } from './runSession'

/**
 * Hosts who have stayed after their event let somebody in: their call is a session of its own, with the hosts who are there.
 * Links, roles and admissions that the event has given to anybody else are not good for it, nor is its recording the event's.
 */
export function beginCallAfterEvent(live: Live, room: LiveRoom) {
  const { state } = room
  const record = live.rooms.find(room.id)?.record
  if (!state || !record || !isEventOver(live.platform, room)) return
  const { eventId, hostId, identities, webinarEndedAt } = state
  const staying = [...room.places.values()].filter(({ socket }) => socket !== null)
  const isOfTeam = (id: string) => !!identities[id] && standingOfAccount(live, room, identities[id]) !== null
  const seatThoseWhoStay = goOnWith(live, room, staying, isOfTeam)
  const call = startSession(live, room, {
    startedBy: identities[hostId ?? ''] ?? undefined,
    sessionName: record.name,
    sessionType: 'meeting',
    // Its people may come again, and would walk into somebody else's call.
    hostControls: { ...controlsOfRoom(record), waitingRoomEnabled: true },
  })
  // The pages of its hosts go on saying that the webinar has ended, and don't offer to start it with this guest on the air.
  Object.assign(call, { formerEventId: eventId, webinarEndedAt })
  seatThoseWhoStay(call)
  if (call.hostId === null) passHostOn(room)
  live.platform.events.announce('room.event-changed', room.ownerId, { roomId: room.id })
}
