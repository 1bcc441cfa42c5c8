import type { JoinPayload } from '@protocol/room/events'
import type { Live } from '../live'
import type { RoomState } from '../rooms/roomState'
import { shortText } from '../socket/seat'
import type { Entrant } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'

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
    leaveRoom(live, room, place, 'joined_elsewhere')
  }
}

/** What somebody is in the room stays with them on another page. */
export function moveRole(state: RoomState, from: string, to: string) {
  const rename = (ids: string[]) => [...new Set(ids.map((id) => (id === from ? to : id)))]
  if (state.hostId === from) state.hostId = to
  state.cohostIds = rename(state.cohostIds)
  state.lockedParticipants = rename(state.lockedParticipants)
  state.greenRoomParticipants = rename(state.greenRoomParticipants)
  state.shadowBannedParticipants = rename(state.shadowBannedParticipants)
  const { [from]: role } = state.roleAssignments
  const { [from]: block } = state.shareBlocks
  if (role) state.roleAssignments[to] = role
  if (block) state.shareBlocks[to] = block
  delete state.roleAssignments[from]
  delete state.shareBlocks[from]
}
