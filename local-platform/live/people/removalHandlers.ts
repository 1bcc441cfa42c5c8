import { text } from '@/lib/language/text'
import { heldForMs } from '../doors/describeEntrant'
import type { Place } from '../rooms/place'
import { roleOf } from '../rooms/roles'
import type { Removal } from '../rooms/roomState'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needHost, needManager, type Seat } from '../socket/seat'
import { otherIdsOf } from './carryDecisions'
import { removalNotice } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'

function needRemovable(seat: Seat, person: { participantId?: unknown; agoraUid?: unknown }): Place {
  needManager(seat)
  const target = seat.room.find(person) ?? seat.room.placeOfAnybody(shortText(person.participantId, 128))
  if (!target) throw notThere()
  const role = roleOf(seat.state, target.person.participantId)
  if (role === 'owner' || target === seat.place)
    throw new Denied('not_allowed', text('The host cannot be removed.'))
  if (role === 'admin') needHost(seat)
  return target
}

/** Puts a person out, keeps the door shut for them. Their media end with their place. */
function remove(seat: Seat, target: Place, reason: Removal['reason']) {
  const { live, room, state } = seat
  const { accountUserId } = target.person
  const participantId =
    room.audience.seats.get(target.person.participantId)?.doorId ?? target.person.participantId
  const removal: Removal = {
    id: live.platform.records.nextId(),
    participantId,
    accountUserId,
    personKeys: state.personKeys[target.person.participantId] ?? [target.personKey],
    reason,
    at: live.platform.clock.now(),
  }
  state.removals.push(removal)
  state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  state.cohostIds = state.cohostIds.filter((id) => id !== participantId)
  delete state.roleAssignments[participantId]
  // The owner finds the door open at once.
  const heldMs = target.standing === 'owner' ? 0 : heldForMs(removal, removal.at)
  room.tellOne(target, 'meeting-state:force-disconnect', removalNotice(removal, heldMs))
  leaveRoom(live, room, target, reason)
}

export const removalHandlers: Handlers = {
  'meeting-state:kick': (person, seat) => {
    remove(seat, needRemovable(seat, person), 'removed_by_host')
    return { ok: true }
  },

  'meeting-state:ban': (person, seat) => {
    const target = needRemovable(seat, person)
    const { state, room } = seat
    // Their account opens the room again: a ban would only hide them from the others.
    if (target.standing === 'owner')
      throw new Denied(
        'not_allowed',
        text('The owner of this room cannot be banned. You can remove them instead.'),
      )
    // A ban is for the person, on however many pages they are.
    const others = otherIdsOf(state, target.person.participantId).map((id) => room.placeOfAnybody(id))
    for (const page of [target, ...others]) {
      if (!page || (page !== target && page.standing)) continue
      state.bannedParticipants.push(page.person.participantId)
      remove(seat, page, 'banned_by_host')
    }
    room.tell('meeting-state:people-changed', { bannedParticipants: state.bannedParticipants })
    return { ok: true }
  },

  'meeting-state:report': ({ reason, ...person }, { room, place }) => {
    const target = room.find(person)
    if (!target) throw notThere()
    const { participantId, agoraUid } = target.person
    room.tell(
      'meeting-state:participant-reported',
      { participantId, agoraUid, reason: shortText(reason), reporterName: place.person.name },
      { to: 'managers' },
    )
    return { ok: true }
  },
}
