import { canPresentRole, normalizePermissionRole } from '@protocol/roles'
import type { LiveRoom } from '../rooms/liveRoom'
import { personForOthers } from '../rooms/personForOthers'
import type { Place } from '../rooms/place'
import { applyRole, roleOf } from '../rooms/roles'
import { maySend } from '../rooms/rights'
import type { RoomState } from '../rooms/roomState'
import { sendElements } from './welcome'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needHost, needManager, type Seat } from '../socket/seat'
import { endForbiddenShares } from '../stage/screenShares'
import { dropRoles, forgetFormerRoles } from './carryDecisions'
import { changeHost } from './changeHost'
import { muteReason, muteUntilLifted } from './forceMutes'
import { needNoHost, needNoStandIn } from './needNoHost'
import { noteStageEntry } from './stays'
import { needStageAccess, needStageManager } from './stageRights'
import { tellSendingPermission } from './tellSendingPermission'

/** Who comes down from the stage is muted as the other attendees are. */
function muteAmongAttendees(room: LiveRoom, state: RoomState, target: Place) {
  const { participantId, agoraUid, role } = target.person
  if (!state.hostControls.muteAttendees || canPresentRole(role) || !maySend(state, participantId)) return
  room.tellOne(target, 'meeting-state:force-muted', {
    targetParticipantId: participantId,
    targetAgoraUid: agoraUid,
    forceMuteVersion: muteUntilLifted(state, [target]),
    ...muteReason(state, target),
  })
}

/** What a person's page must know anew after a change of role: their rights, and the view of the elements. */
export function settle({ room, state }: Pick<Seat, 'room' | 'state'>, target: Place) {
  const couldPresent = canPresentRole(target.person.role)
  applyRole(state, target)
  if (couldPresent) muteAmongAttendees(room, state, target)
  room.listen(target)
  // Whoever comes on stage is seen there, and has a name for everybody from now on.
  const { agoraUid, name, nameUpdatedAt = 0 } = personForOthers(state, target.person)
  if (name && state.hostControls.peopleListHidden)
    room.tell('meeting-state:participant-renamed', { agoraUid, name, nameUpdatedAt }, { except: target })
  sendElements(room, target)
  endForbiddenShares(room)
  room.changed()
}

export const idsOf = ({ person: { participantId, agoraUid, accountUserId } }: Place) => ({
  participantId,
  agoraUid,
  accountUserId,
})

function needOther(seat: Seat, participantId: unknown): Place {
  const target = seat.room.placeOf(shortText(participantId, 128))
  if (!target) throw notThere()
  if (target.person.participantId === seat.state.hostId)
    throw new Denied('is_host', 'The host stays the host.')
  return target
}

/**
 * What a guest gives away who only stands in for the host goes with their own role; what an account's page does, with its
 * sign-in once that is revoked. A guest passes on what that page has given them.
 */
function noteGiver({ state, place, id }: Seat, participantId: string) {
  const { [participantId]: _, ...others } = state.madeByStandIn ?? {}
  state.madeByStandIn = place.standing || state.isHostChosen ? others : { ...others, [participantId]: id }
  const { signInId, person } = place
  const own = { signInId, accountUserId: person.accountUserId, personKeys: state.personKeys[id] ?? [] }
  const { [participantId]: __, ...given } = state.madeByAccount ?? {}
  const giver = place.standing ? own : given[id]
  state.madeByAccount = giver ? { ...given, [participantId]: giver } : given
}

/** Who is host, co-host, presenter and attendee. */
export const roleHandlers: Handlers = {
  'meeting-state:cohost-set': ({ participantId, isCohost }, seat) => {
    needHost(seat)
    const target = needOther(seat, participantId)
    const { state, room } = seat
    const { participantId: id } = target.person
    const was = state.cohostIds.includes(id)
    if (was === isCohost) return { ok: true, unchanged: true }
    if (!isCohost) {
      needNoHost(seat, id)
      needNoStandIn(seat, target)
    }
    const couldSend = maySend(state, id)
    if (isCohost) {
      state.cohostIds = [...state.cohostIds, id]
      noteGiver(seat, id)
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
    if (!couldSend && maySend(state, id)) noteStageEntry(seat.live, state, target)
    settle(seat, target)
    tellSendingPermission(room, target, couldSend)
    return { ok: true }
  },

  'meeting-state:role-assign': ({ participantId, role: sentRole }, seat) => {
    needManager(seat)
    const target = needOther(seat, participantId)
    const { state, room } = seat
    const { participantId: id } = target.person
    const before = roleOf(state, id)
    // Cut before it is judged: the end of a long name may be all that keeps it from reading "owner".
    const role = shortText(sentRole, 40)
    const wanted = normalizePermissionRole(role, { sessionType: state.sessionType })
    // Only the host makes and unmakes those who run the room.
    if (wanted === 'owner' || wanted === 'admin' || before === 'admin') needHost(seat)
    if (wanted === 'owner')
      throw new Denied('not_allowed', 'Hand the meeting over to make somebody the host.')
    if (wanted === before) return { ok: true, unchanged: true }
    if (wanted !== 'admin') needNoHost(seat, id)
    if (before === 'admin') needNoStandIn(seat, target)
    if (wanted === 'presenter' && !canPresentRole(before)) needStageAccess(seat, id)
    else needStageManager(seat)

    const couldSend = maySend(state, id)
    if (before === 'admin') dropRoles(room, state, id)
    if (wanted === 'admin') {
      state.cohostIds.push(id)
      noteGiver(seat, id)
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
      screenShareBlocked: id in state.shareBlocks,
      clearCohost: before === 'admin' && wanted !== 'admin',
    })
    if (!couldSend && maySend(state, id)) noteStageEntry(seat.live, state, target)
    settle(seat, target)
    // The page greets a new presenter by itself, and this notice would take the place of that one.
    if (wanted !== 'presenter') tellSendingPermission(room, target, couldSend)
    return { ok: true }
  },

  'meeting-state:host-transfer': ({ newHostParticipantId }, seat) => {
    needHost(seat)
    const target = needOther(seat, newHostParticipantId)
    // A stand-in passes on what they have: the owner's place, until the owner is back.
    noteGiver(seat, target.person.participantId)
    seat.state.isHostChosen ||= seat.place.standing === 'owner'
    if (seat.place.standing) seat.state.standsInFor = undefined
    changeHost(seat.room, target)
    sendElements(seat.room, target)
  },
}
