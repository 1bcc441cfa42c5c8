import { USERS } from '../../accounts/users/users'
import type { Live } from '../live'
import { maySend } from '../rooms/rights'
import { isOfEventOnly } from '../rooms/roomRecords'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { changeHost } from './changeHost'
import { idsOf, settle } from './roleHandlers'
import { tellSendingPermission } from './tellSendingPermission'
import { presentStandingOf } from './standingOfAccount'

/** Gives an account the controls of the running rooms that it helps to run from now on, whatever it was there before. */
export function grantNewStanding(live: Live, ownerId: string, userId: string) {
  for (const room of live.rooms.all()) {
    const { state } = room
    const standing = state && room.ownerId === ownerId ? presentStandingOf(live, room, userId) : null
    const [user, record] = [live.platform.records.of(USERS).get(userId), live.rooms.find(room.id)?.record]
    if (!state || !standing || !user || !record) continue
    const ofEvent = { isOfEventOnly: isOfEventOnly(live.platform.callers.describeUser(user), record) }
    for (const place of room.places.values()) {
      const { participantId, accountUserId } = place.person
      if (accountUserId !== userId || place.standing) continue
      Object.assign(place, { standing, ...ofEvent })
      if (participantId === state.hostId) continue
      const couldSend = maySend(state, participantId)
      if (!state.cohostIds.includes(participantId)) state.cohostIds.push(participantId)
      delete state.roleAssignments[participantId]
      delete state.shareBlocks[participantId]
      room.tell('meeting-state:cohost-changed', {
        ...idsOf(place),
        isCohost: true,
        screenShareBlocked: false,
      })
      if (!room.placeOf(state.hostId)) changeHost(room, place)
      settle({ room, state }, place)
      tellSendingPermission(room, place, couldSend)
    }
    tellHostPresence(room)
  }
}
