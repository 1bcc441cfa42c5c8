import { ROOMS } from '../../workspace/rooms/roomRecord'
import { hasLostItsHosts } from '../doors/isSwitchedOff'
import type { LivePlatform } from '../live'
import { endMeeting } from './endMeeting'

/** Ends the meetings of an account that is closed: its guests would stay there alone. Those that colleagues can run go on. */
export function endWithAccount(live: LivePlatform) {
  const { events, records } = live.platform
  events.on('account.blocked', ({ ownerId }) => {
    for (const room of live.rooms.all()) {
      const record = room.ownerId === ownerId && records.of(ROOMS).get(room.id)
      if (record && hasLostItsHosts(live.platform, record)) endMeeting(live, room, { endedBy: null })
    }
  })
}
