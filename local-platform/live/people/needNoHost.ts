import { DOCTORS_DECIDE } from '../../workspace/rooms/doctorsDoor'
import type { Participant } from '../rooms/participant'
import { Denied, notAllowed } from '../socket/denied'
import type { RoomCaller } from '../socket/roomCaller'

/** Refuses to let others decide about the present host, or ever about the room's owner. */
export function needNoHost({ state, room, id }: RoomCaller, participantId: string) {
  const isHost = participantId === state.hostId || state.identities[participantId] === room.ownerId
  if (isHost && participantId !== id) throw notAllowed()
}

/**
 * Refuses somebody who only stands in for the host, and wants to put out or demote somebody who runs
 * the room by their account: a guest, or in a doctor's room a colleague who may not see patients.
 */
export function needNoStandIn({ state, participant }: RoomCaller, target: Participant) {
  const standsIn = !participant.standing || (participant.isKeptFromVisits && !target.isKeptFromVisits)
  if (target.standing && standsIn && !state.isHostChosen) throw notAllowed()
}

/** Refuses to let colleagues who may not see a doctor's patients put a guest in charge of the room. */
export function needNoOutsider({ participant }: RoomCaller, target: Participant) {
  if (participant.isKeptFromVisits && !target.standing)
    throw new Denied('not_allowed', DOCTORS_DECIDE.outsideCoHosts)
}
