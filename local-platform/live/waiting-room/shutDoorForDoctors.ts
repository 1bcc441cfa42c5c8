import { textOf } from '@protocol/fields'
import type { LivePlatform } from '../live'
import { shutDoor } from '../people/controlHandlers'
import type { Participant } from '../rooms/participant'

const seesPatients = ({ standing, isKeptFromVisits }: Participant) => standing !== null && !isKeptFromVisits

/**
 * Switches the waiting room on again when the first doctor comes into their personal room. Colleagues
 * who may not see patients may have switched it off there for a meeting of their own.
 */
export function shutDoorForDoctors(live: LivePlatform) {
  live.platform.events.on('participant.joined', ({ data }) => {
    const room = live.rooms.byId(textOf(data.roomId))
    const comer = room?.participantOf(textOf(data.participantId))
    if (!room?.isForPatients() || !comer || !seesPatients(comer)) return
    const isFirst = [...room.participants.values()].every((other) => other === comer || !seesPatients(other))
    const hasWaitingRoom = live.rooms.find(room.id)?.record.waitingRoomEnabled
    if (isFirst && hasWaitingRoom) shutDoor(live, (one) => one === room)
  })
}
