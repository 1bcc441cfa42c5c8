import type { Participant } from '../rooms/participant'
import { notAllowed } from '../socket/denied'
import type { RoomCaller } from '../socket/roomCaller'

/** Refuses to let others decide about the present host, or ever about the room's owner. */
export function needNoHost({ state, room, id }: RoomCaller, participantId: string) {
  const isHost = participantId === state.hostId || state.identities[participantId] === room.ownerId
  if (isHost && participantId !== id) throw notAllowed()
}

/**
 * Refuses a guest who only stands in for the host, and wants to put out or demote somebody who runs
 * the room by their account.
 */
export function needNoStandIn({ state, participant }: RoomCaller, target: Participant) {
  if (target.standing && !participant.standing && !state.isHostChosen) throw notAllowed()
}
