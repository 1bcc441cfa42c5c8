import { notAllowed } from '../socket/denied'
import type { Seat } from '../socket/seat'

/** For what hosts decide about people: nobody else decides about the present host, or ever about the room's owner. */
export function needNoHost({ state, room, id }: Seat, participantId: string) {
  const isHost = participantId === state.hostId || state.identities[participantId] === room.ownerId
  if (isHost && participantId !== id) throw notAllowed()
}
