import { canPresentRole, normalizePermissionRole } from '@protocol/roles'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { marksForOthers, personForOthers } from '../rooms/personForOthers'
import { isShareBlocked, maySend } from '../rooms/rights'
import { applyRole, roleOf, runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needHost, needManager, type RoomCaller } from '../socket/roomCaller'
import { endForbiddenShares } from '../stage/screenShares'
import { dropRoles, forgetFormerRoles, takeOffList } from './carryDecisions'
import { changeHost } from './changeHost'
import { muteReason, muteUntilLifted } from './forceMutes'
import { needNoHost, needNoOutsider, needNoStandIn } from './needNoHost'
import { needStageAccess, needStageManager } from './stageRights'
import { noteStageEntry } from './stays'
import { tellSendingPermission } from './tellSendingPermission'
import { sendPeopleAndStage } from './welcome'

/** Mutes somebody who has come down from the stage, if attendees are muted. */
function muteAmongAttendees(room: LiveRoom, state: RoomState, target: Participant) {
  const { participantId, agoraUid, role } = target.person
  if (!state.hostControls.muteAttendees || canPresentRole(role) || !maySend(state, participantId)) return
  room.tellOne(target, 'meeting-state:force-muted', {
    targetParticipantId: participantId,
    targetAgoraUid: agoraUid,
    forceMuteVersion: muteUntilLifted(state, [target]),
    ...muteReason(state, target),
  })
}

/** Sends a page all that its person may see in their new role. Hosts see more of the others. */
function showByRole(room: LiveRoom, state: RoomState, target: Participant) {
  const isManager = runsRoom(state, target)
  sendPeopleAndStage(room, target)
  room.tellOne(target, 'meeting-state:people-changed', {
    brbParticipants: (isManager ? state : marksForOthers(state)).brbParticipants,
    shadowBannedParticipants: isManager ? state.shadowBannedParticipants : [],
  })
}

/** Gives a person the rights of their new role, and brings their page up to date. */
export function applyNewRole({ room, state }: Pick<RoomCaller, 'room' | 'state'>, target: Participant) {
  const couldPresent = canPresentRole(target.person.role)
  applyRole(state, target)
  if (couldPresent) muteAmongAttendees(room, state, target)
  const { participantId } = target.person
  if (!maySend(state, participantId) && state.greenRoomParticipants.includes(participantId))
    takeOffList(room, state, 'greenRoomParticipants', participantId)
  room.subscribe(target)
  // Everybody sees the name of a person on stage, even if the people list is hidden.
  const { agoraUid, name, nameUpdatedAt = 0 } = personForOthers(state, target.person)
  if (name && state.hostControls.peopleListHidden)
    room.tell('meeting-state:participant-renamed', { agoraUid, name, nameUpdatedAt }, { except: target })
  showByRole(room, state, target)
  endForbiddenShares(room, couldPresent && !canPresentRole(target.person.role) ? target : undefined)
  room.changed()
}

export const idsOf = ({ person: { participantId, agoraUid, accountUserId } }: Participant) => ({
  participantId,
  agoraUid,
  accountUserId,
})

function needOther(caller: RoomCaller, participantId: unknown): Participant {
  const target = caller.room.participantOf(shortText(participantId, 128))
  if (!target) throw notThere()
  if (target.person.participantId === caller.state.hostId)
    throw new Denied('is_host', 'The host stays the host.')
  return target
}

/**
 * Notes who has given somebody their role, so that it can be taken back. What a stand-in for the
 * host gives ends with the stand-in's own role. What an account's page gives ends when its sign-in
 * is revoked, also if a guest has passed it on.
 */
function noteGiver({ state, participant, id }: RoomCaller, participantId: string) {
  const { [participantId]: _, ...others } = state.madeByStandIn ?? {}
  state.madeByStandIn =
    participant.standing || state.isHostChosen ? others : { ...others, [participantId]: id }
  const { signInId, person } = participant
  const own = { signInId, accountUserId: person.accountUserId, personKeys: state.personKeys[id] ?? [] }
  const { [participantId]: __, ...given } = state.madeByAccount ?? {}
  const giver = participant.standing ? own : given[id]
  state.madeByAccount = giver ? { ...given, [participantId]: giver } : given
}

/** Who is host, co-host, presenter and attendee. */
export const roleHandlers: Handlers = {
  'meeting-state:cohost-set': ({ participantId, isCohost }, caller) => {
    needHost(caller)
    const target = needOther(caller, participantId)
    const { state, room } = caller
    const { participantId: id } = target.person
    const was = state.cohostIds.includes(id)
    if (was === isCohost) return { ok: true, unchanged: true }
    if (isCohost) needNoOutsider(caller, target)
    else {
      needNoHost(caller, id)
      needNoStandIn(caller, target)
    }
    const couldSend = maySend(state, id)
    if (isCohost) {
      state.cohostIds = [...state.cohostIds, id]
      noteGiver(caller, id)
    } else dropRoles(room, state, id)
    delete state.roleAssignments[id]
    forgetFormerRoles(room, state, id)
    if (isCohost) delete state.shareBlocks[id]
    else state.shareBlocks[id] = 'demoted_from_admin'
    room.tell('meeting-state:cohost-changed', {
      ...idsOf(target),
      isCohost: isCohost === true,
      screenShareBlocked: !isCohost,
    })
    if (!couldSend && maySend(state, id)) noteStageEntry(caller.live, state, target)
    applyNewRole(caller, target)
    tellSendingPermission(room, target, couldSend)
    return { ok: true }
  },

  'meeting-state:role-assign': ({ participantId, role: sentRole }, caller) => {
    needManager(caller)
    const target = needOther(caller, participantId)
    const { state, room } = caller
    const { participantId: id } = target.person
    const before = roleOf(state, id)
    // Cut before it is checked. Otherwise a long text could become "owner" by being cut afterwards.
    const role = shortText(sentRole, 40)
    const wanted = normalizePermissionRole(role, { sessionType: state.sessionType })
    // Only the host decides who runs the room.
    if (wanted === 'owner' || wanted === 'admin' || before === 'admin') needHost(caller)
    if (wanted === 'owner')
      throw new Denied('not_allowed', 'Hand the meeting over to make somebody the host.')
    if (wanted === before) return { ok: true, unchanged: true }
    if (wanted === 'admin') needNoOutsider(caller, target)
    else needNoHost(caller, id)
    if (before === 'admin') needNoStandIn(caller, target)
    if (wanted === 'presenter' && !canPresentRole(before)) needStageAccess(caller, id)
    else needStageManager(caller)

    const couldSend = maySend(state, id)
    if (before === 'admin') dropRoles(room, state, id)
    if (wanted === 'admin') {
      state.cohostIds.push(id)
      noteGiver(caller, id)
    }
    state.roleAssignments[id] = role
    forgetFormerRoles(room, state, id)
    if (wanted === 'presenter' || wanted === 'admin') delete state.shareBlocks[id]
    else if (before === 'admin') state.shareBlocks[id] = 'demoted_from_admin'
    else if (before === 'presenter') state.shareBlocks[id] = 'presenter_repromotion_required'
    room.tell('meeting-state:role-changed', {
      ...idsOf(target),
      role,
      sendingAllowed: true,
      screenShareBlocked: isShareBlocked(state, id),
      clearCohost: before === 'admin' && wanted !== 'admin',
    })
    if (!couldSend && maySend(state, id)) noteStageEntry(caller.live, state, target)
    applyNewRole(caller, target)
    // The page greets a new presenter by itself. This notice would replace that greeting.
    if (wanted !== 'presenter') tellSendingPermission(room, target, couldSend)
    return { ok: true }
  },

  'meeting-state:host-transfer': ({ newHostParticipantId }, caller) => {
    needHost(caller)
    const target = needOther(caller, newHostParticipantId)
    needNoOutsider(caller, target)
    // A stand-in can hand over the owner's place only until the owner is back.
    noteGiver(caller, target.person.participantId)
    caller.state.isHostChosen ||= caller.participant.standing === 'owner'
    if (caller.participant.standing) caller.state.standsInFor = undefined
    changeHost(caller.room, target)
    showByRole(caller.room, caller.state, target)
  },
}
