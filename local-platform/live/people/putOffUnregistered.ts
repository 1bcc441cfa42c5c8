import { textOf } from '@protocol/fields'
import { sessionsIn } from '../../events/eventRecords'
import { needsRegistration } from '../../events/eventSettings'
import { eventOfGuest } from '../../events/schedule/showOfRoom'
import { withdrawUids } from '../doors/mediaUidOwners'
import type { Live } from '../live'
import { maySend } from '../rooms/rights'
import { leaveRoom } from './leaveRoom'

/**
 * A broadcast that anybody could watch has become that of an event for registered people. Whoever watches it from within the room
 * has no seat there: their page leads them to the registration.
 */
export function putOffUnregistered(live: Live) {
  const { platform, rooms } = live
  platform.events.on('room.event-changed', ({ data }) => {
    const room = data.isOfBroadcast === true ? rooms.byId(textOf(data.roomId)) : null
    const event = sessionsIn(platform).get(room?.state?.eventId ?? '')
    if (!room?.state || !event || !needsRegistration(platform, event)) return
    for (const place of room.places.values()) {
      const { participantId } = place.person
      const isOfEvent = eventOfGuest(platform, room, participantId) === event.id
      if (place.standing || isOfEvent || maySend(room.state, participantId)) continue
      const why = { reason: 'registration_link_invalid', webinarId: event.id }
      room.tellOne(place, 'meeting-state:force-disconnect', { ...why, targetParticipantId: participantId })
      room.state.admittedIds = room.state.admittedIds.filter((id) => id !== participantId)
      leaveRoom(live, room, place, 'left')
      withdrawUids(room, participantId)
    }
  })
}
