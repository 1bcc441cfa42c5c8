import { isInClass } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { isConnected } from '../people/presence'
import { guestsWithHosts } from '../people/talks'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import { isExpectedInside } from '../waiting-room/findAdmission'
import type { WaitingEntry } from '../waiting-room/waitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { isEventOver } from './eventProgress'
import { goOnAmongHosts } from './goOnWith'
import { startSession } from './runSession'

/** Whether a doctor lets in a patient though their class isn't over yet: all its people have gone, or none has come. */
function isPatientAfterClass(live: LivePlatform, room: LiveRoom, appointmentId?: string): boolean {
  if (!appointmentId || !isInClass(live.platform, room) || guestsWithHosts(room, isConnected).length > 0)
    return false
  // The doctor may have let in the class and the patient with one press.
  const isOfClass = (entry: WaitingEntry) => !entry.appointmentId && isExpectedInside(live, room, entry)
  return ![...waitingRoomOf(room).entries.values()].some(isOfClass)
}

/**
 * Begins a session of its own when hosts who have stayed after their event let somebody in. Links,
 * roles and admissions that the event has given to other people are not good for it, and its
 * recording is not the event's.
 */
export function beginCallAfterEvent(live: LivePlatform, room: LiveRoom, appointmentId?: string) {
  const { state } = room
  const record = live.rooms.find(room.id)?.record
  if (!state || !record) return
  if (!isEventOver(live.platform, room) && !isPatientAfterClass(live, room, appointmentId)) return
  const { eventId, hostId, identities, webinarEndedAt } = state
  const staying = [...room.participants.values()].filter(isConnected)
  goOnAmongHosts(live, room, staying, () => {
    const call = startSession(live, room, {
      startedBy: identities[hostId ?? ''] ?? undefined,
      sessionName: record.name,
      sessionType: 'meeting',
      // The event's people may come again, and would walk into somebody else's call.
      hostControls: { ...controlsOfRoom(record), waitingRoomEnabled: true },
    })
    // The hosts' pages must go on saying that the webinar has ended. Otherwise they would offer to
    // start it, with this guest on the air.
    return Object.assign(call, { formerEventId: eventId, webinarEndedAt })
  })
}
