import type { Participant } from '../rooms/participant'
import { notAllowed } from '../socket/denied'
import type { RoomCaller } from '../socket/roomCaller'

/** For what hosts decide about people: nobody else decides about the present host, or ever about the room's owner. */
export function needNoHost({ state, room, id }: RoomCaller, participantId: string) {
  const isHost = participantId === state.hostId || state.identities[participantId] === room.ownerId
  if (isHost && participantId !== id) throw notAllowed()
}

/** For putting out and demoting those who run the room by their account: no guest does who only stands in for the host. */
export function needNoStandIn({ state, participant }: RoomCaller, target: Participant) {
  if (target.standing && !participant.standing && !state.isHostChosen) throw notAllowed()
}
