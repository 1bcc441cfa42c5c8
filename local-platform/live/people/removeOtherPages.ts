import type { JoinPayload } from '@protocol/room/events'
import type { Live } from '../live'
import type { RoomState } from '../rooms/roomState'
import { shortText } from '../socket/seat'
import type { Entrant } from './identifyEntrant'
import { tellLists } from './carryDecisions'
import { leaveRoom } from './leaveRoom'
import { moveRole } from './moveRole'

/** A person with an account is in the room on one page, the newest one. What they were and are barred from stays. */
export function removeOtherPages(
  live: Live,
  state: RoomState,
  { room, caller, grant }: Entrant,
  { clientSessionId }: JoinPayload,
) {
  if (!caller) return
  const newPage = shortText(clientSessionId, 128)
  for (const place of room.places.values()) {
    if (place.person.accountUserId !== caller.user.id || place.clientSessionId === newPage) continue
    room.tellOne(place, 'meeting-state:force-disconnect', {
      reason: 'joined-from-another-device',
      userId: caller.user.id,
      clientSessionId: newPage,
    })
    // A copied tab takes over the very same place.
    if (place.person.participantId === grant.participantId) continue
    moveRole(state, place.person.participantId, grant.participantId)
    tellLists(room, state, grant.participantId)
    leaveRoom(live, room, place, 'joined_elsewhere')
  }
}
