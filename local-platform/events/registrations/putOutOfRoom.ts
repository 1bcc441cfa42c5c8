import { liveOf } from '../../live/live'
import { endMedia } from '../../live/mediaRules'
import { leaveRoom } from '../../live/people/leaveRoom'
import type { Platform } from '../../platform'

/** Whoever has lost their registration or speaker's link leaves the running event; the grant on their page opens no door again. */
export function putOutOfRoom(platform: Platform, { id }: { id: string }) {
  const live = liveOf(platform)
  for (const room of live.rooms.all()) {
    const { state } = room
    const seat = state?.seats[id]
    if (!state || !seat) continue
    const { participantId } = seat
    const place = room.placeOf(participantId)
    if (place) {
      const notice = { reason: 'registration_cancelled', targetParticipantId: participantId }
      room.tellOne(place, 'meeting-state:force-disconnect', notice)
      leaveRoom(live, room, place, 'removed_by_host')
      endMedia(live, room, place.person.agoraUid)
    }
    // A grant holds only while its seat names its person.
    state.seats[id] = { ...seat, participantId: '' }
    state.admittedIds = state.admittedIds.filter((other) => other !== participantId)
    state.cohostIds = state.cohostIds.filter((other) => other !== participantId)
    delete state.roleAssignments[participantId]
    room.changed()
  }
}
