/*
 * Brings people who are already in a running room up to date when their account has a standing
 * there, without a new join. For each room of the owner it works out standing and limits once,
 * then applies them to every place that the account holds. Limits are renewed even for somebody
 * who already had a standing, while the steps to co-host or host are for those who had none.
 */
import { USERS } from '../../accounts/users/users'
import type { LivePlatform } from '../live'
import { maySend } from '../rooms/rights'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { changeHost } from './changeHost'
import { idsOf, applyNewRole } from './roleHandlers'
import { hostLimitsOf, presentStandingOf } from './standingOfAccount'
import { tellSendingPermission } from './tellSendingPermission'

/**
 * Gives an account the controls of the running rooms that it helps to run from now on, whatever it was there before. A
 * clinic's colleague may see patients from now on, or no more.
 */
export function grantNewStanding(live: LivePlatform, ownerId: string, userId: string) {
  for (const room of live.rooms.all()) {
    const { state } = room
    const standing = state && room.ownerId === ownerId ? presentStandingOf(live, room, userId) : null
    const [user, record] = [live.platform.records.of(USERS).get(userId), live.rooms.find(room.id)?.record]
    if (!state || !standing || !user || !record) continue
    const limits = hostLimitsOf(live, record, live.platform.callers.describeUser(user))
    for (const participant of room.participants.values()) {
      const { participantId, accountUserId } = participant.person
      if (accountUserId !== userId) continue
      Object.assign(participant, limits)
      if (participant.standing) continue
      participant.standing = standing
      if (participantId === state.hostId) continue
      // Read before the co-host list and role assignments change, because tellSendingPermission is
      // handed the former permission.
      const couldSend = maySend(state, participantId)
      if (!state.cohostIds.includes(participantId)) state.cohostIds.push(participantId)
      delete state.roleAssignments[participantId]
      delete state.shareBlocks[participantId]
      room.tell('meeting-state:cohost-changed', {
        ...idsOf(participant),
        isCohost: true,
        screenShareBlocked: false,
      })
      // A host who is present stays host; only an empty host's place goes to this participant.
      if (!room.participantOf(state.hostId)) changeHost(room, participant)
      applyNewRole({ room, state }, participant)
      tellSendingPermission(room, participant, couldSend)
    }
    tellHostPresence(room)
  }
}
