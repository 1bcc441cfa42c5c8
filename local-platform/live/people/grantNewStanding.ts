import type { Live } from '../live'
import { entersAsCohost, maySend } from '../rooms/rights'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { changeHost } from './changeHost'
import { idsOf, settle } from './roleHandlers'
import { tellSendingPermission } from './tellSendingPermission'
import { presentStandingOf } from './withdrawLostStanding'

/** Gives an account the controls of the running rooms that it helps to run from now on, as if it entered anew. */
export function grantNewStanding(live: Live, ownerId: string, userId: string) {
  for (const room of live.rooms.all()) {
    const { state } = room
    const standing = state && room.ownerId === ownerId ? presentStandingOf(live, room, userId) : null
    if (!state || !standing) continue
    for (const place of room.places.values()) {
      const { participantId, accountUserId } = place.person
      if (accountUserId !== userId || place.standing) continue
      place.standing = standing
      if (!entersAsCohost(state, participantId, standing)) continue
      const couldSend = maySend(state, participantId)
      if (!state.cohostIds.includes(participantId)) state.cohostIds.push(participantId)
      delete state.roleAssignments[participantId]
      room.tell('meeting-state:cohost-changed', {
        ...idsOf(place),
        isCohost: true,
        screenShareBlocked: false,
      })
      if (!room.placeOf(state.hostId)) changeHost(room, place)
      settle({ live, room, state }, place)
      tellSendingPermission(room, place, couldSend)
    }
    tellHostPresence(room)
  }
}
