import { isManagerRole } from '@protocol/roles'
import { isViewerId } from '@protocol/room/viewers'
import { attendeeIdOf } from '../audience/admissionTokens'
import { putOffViewer } from '../audience/seats'
import { withdrawUids, withdrawUnusedUids } from '../doors/mediaUidOwners'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isDoorShut, maySend } from '../rooms/rights'
import { dropRole, roleOf } from '../rooms/roles'
import type { Giver, RoomState } from '../rooms/roomState'
import { isRehearsal } from '../session/kinds'
import { tellHostPresence } from '../waiting-room/hostPresence'
import { otherIdsOf } from './carryDecisions'
import { passHostOn } from './changeHost'
import { leaveRoom } from './leaveRoom'
import { attendanceOf } from './recognise'
import { idsOf, applyNewRole } from './roleHandlers'
import { presentStandingOf } from './standingOfAccount'
import { forgetHost } from './stays'
import { tellSendingPermission } from './tellSendingPermission'

/** Takes somebody's controls. They stay in the meeting as a guest. */
function demote(room: LiveRoom, state: RoomState, participant: Participant) {
  const { participantId } = participant.person
  const couldSend = maySend(state, participantId)
  participant.standing = null
  if (state.hostId === participantId) passHostOn(room)
  dropRole(state, participantId)
  room.tell('meeting-state:cohost-changed', {
    ...idsOf(participant),
    isCohost: false,
    screenShareBlocked: false,
  })
  applyNewRole({ room, state }, participant)
  tellSendingPermission(room, participant, couldSend)
  tellHostPresence(room)
}

/**
 * Puts somebody out of a patient's visit or a rehearsal. Neither is for guests, and its door would
 * not let them in again.
 */
function putOut(live: LivePlatform, room: LiveRoom, state: RoomState, targetParticipantId: string) {
  state.admittedIds = state.admittedIds.filter((id) => id !== targetParticipantId)
  const participant = room.participantOf(targetParticipantId)
  if (participant) {
    room.tellOne(participant, 'meeting-state:force-disconnect', {
      reason: 'removed_by_host',
      targetParticipantId,
    })
    leaveRoom(live, room, participant, 'removed_by_host')
  }
  withdrawUids(room, targetParticipantId)
}

/**
 * Takes the admission of somebody who is away, under all their ids. No host has ever let them in,
 * so they must knock like a guest.
 */
function forgetEntryByAccount(
  { platform }: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  ids: readonly string[],
) {
  // Attendees in the Viewer have no `attendance`.
  const hasRunIt = ids.some((id) => isViewerId(id) || attendanceOf(state, id)?.isHostOf)
  if (!hasRunIt || ids.some((id) => room.anyParticipantOf(id) !== null)) return
  // The door knows people who watch a meeting by another id.
  const isTheirs = (id: string) => ids.includes(id) || ids.includes(attendeeIdOf(platform, id))
  state.admittedIds = state.admittedIds.filter((id) => !isTheirs(id))
  // Sends their pages through the door again, because only the door asks for a registration.
  withdrawUnusedUids(room, (id) => !isTheirs(id))
}

/** Takes the controls of a room from the guests to whom some account's pages have given them. */
export function withdrawGiven(room: LiveRoom, isMeant: (giver: Giver) => boolean) {
  const { state } = room
  for (const [participantId, giver] of Object.entries(state?.madeByAccount ?? {})) {
    const participant = room.participantOf(participantId)
    if (!state || !isMeant(giver) || participant?.standing || !isManagerRole(roleOf(state, participantId)))
      continue
    if (participant) demote(room, state, participant)
    else dropRole(state, participantId)
    room.changed()
  }
}

/** Takes the host's controls from an account in the running rooms, of one workspace or of all, that it no longer helps to run. */
export function withdrawLostStanding(live: LivePlatform, ownerId: string | null, userId: string) {
  for (const room of live.rooms.all()) {
    const { state } = room
    if (!state || (ownerId !== null && room.ownerId !== ownerId) || presentStandingOf(live, room, userId))
      continue
    for (const seat of room.audience.seats.values()) {
      const { participant } = seat
      if (participant.person.accountUserId !== userId || !participant.standing) continue
      participant.standing = null
      // Only their account has led them past the door. The hosts may rehearse, or see the next
      // guest by now.
      if (isRehearsal(state) || (state.sessionType === 'meeting' && isDoorShut(state)))
        putOffViewer(live, room, state, seat)
    }
    // Includes ids that are not in the room now. Otherwise their roles would come back with them.
    const ids = Object.keys(state.identities).filter((id) => state.identities[id] === userId)
    forgetEntryByAccount(live, room, state, ids)
    for (const participantId of ids) {
      forgetHost(state, participantId)
      const participant = room.participantOf(participantId)
      if (participant && !participant.standing) continue
      if (participant) demote(room, state, participant)
      else dropRole(state, participantId)
      if (room.isForPatients() || isRehearsal(state)) putOut(live, room, state, participantId)
    }
    withdrawGiven(room, ({ accountUserId }) => accountUserId === userId)
    room.changed()
  }
}

/**
 * Takes the controls from people whom a stand-in for the host has made co-host, once the stand-in
 * has none.
 */
export function withdrawFromThoseOfStandIns(room: LiveRoom) {
  const { state } = room
  if (!state?.madeByStandIn) return
  for (const [participantId, makerId] of Object.entries(state.madeByStandIn)) {
    const runsIt = (id: string) => isManagerRole(roleOf(state, id))
    // The stand-in's role may have moved to another of their pages.
    if (!runsIt(participantId) || [makerId, ...otherIdsOf(state, makerId)].some(runsIt)) continue
    const participant = room.participantOf(participantId)
    if (participant?.standing) continue
    if (participant) demote(room, state, participant)
    else dropRole(state, participantId)
  }
}
