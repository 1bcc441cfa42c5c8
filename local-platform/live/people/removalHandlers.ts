import { canPresentRole } from '@protocol/roles'
import { isViewerId } from '@protocol/room/viewers'
import { text } from '@/lib/language/text'
import { attendeeIdOf } from '../audience/admissionTokens'
import { heldForMs, isMeantBy } from '../doors/describeEntrant'
import { forgetAbsentGuests } from '../doors/forgetAbsentGuests'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { entersAsCohost } from '../rooms/rights'
import { roleOf, runsRoom } from '../rooms/roles'
import type { Removal } from '../rooms/roomState'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needHost, needManager, type Seat } from '../socket/seat'
import { calledId, isLetIn } from '../waiting-room/findAdmission'
import { personOfGuest } from '../waiting-room/guestProofs'
import { forgetGuest } from '../waiting-room/keptGuests'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { dropRoles, otherIdsOf } from './carryDecisions'
import { removalNotice } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'
import { needNoStandIn } from './needNoHost'
import { isSamePerson, type PersonKey, personKeysOf } from './personKey'

function needRemovable(seat: Seat, person: { participantId?: unknown; agoraUid?: unknown }): Place {
  needManager(seat)
  const target = seat.room.find(person) ?? seat.room.placeOfAnybody(shortText(person.participantId, 128))
  if (!target) throw notThere()
  const role = roleOf(seat.state, target.person.participantId)
  if (role === 'owner' || target === seat.place)
    throw new Denied('not_allowed', text('The host cannot be removed.'))
  needRightOver(seat, target)
  return target
}

/** The host alone puts out those who run the room, also by a page on which they only watch it. */
function needRightOver(seat: Seat, target: Place) {
  const { participantId } = target.person
  const runsIt = roleOf(seat.state, participantId) === 'admin'
  if (!runsIt && !entersAsCohost(seat.state, participantId, target.standing)) return
  needHost(seat)
  needNoStandIn(seat, target)
}

/** The id that the room's door knows somebody by: attendees have another one inside. */
const doorIdOf = ({ audience }: LiveRoom, { person: { participantId } }: Place): string =>
  audience.seats.get(participantId)?.doorId ?? participantId

const removalOf = ({ live, room, state }: Seat, target: Place, reason: Removal['reason']): Removal => ({
  id: live.platform.records.nextId(),
  participantId: doorIdOf(room, target),
  accountUserId: target.person.accountUserId,
  personKeys: state.personKeys[target.person.participantId] ?? [target.personKey],
  reason,
  at: live.platform.clock.now(),
})

/** Puts a page out, keeps the door shut for its person. Its media end with its place. */
function remove({ live, room, state, place }: Seat, target: Place, removal: Removal) {
  const { participantId, reason } = removal
  state.removals.push(removal)
  state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  const { [participantId]: role } = state.roleAssignments
  dropRoles(room, state, participantId)
  // A speaker of whom the host has made an attendee is that also once they may come back.
  if (role && !canPresentRole(role)) state.roleAssignments[participantId] = role
  // The owner finds the door open at once.
  const heldMs = target.standing === 'owner' ? 0 : heldForMs(removal, removal.at)
  // And is the host again: a guest whom they have left in charge could put them out each time they come.
  if (target.standing === 'owner' && !place.standing) state.isHostChosen = false
  room.tellOne(target, 'meeting-state:force-disconnect', removalNotice(removal, heldMs))
  leaveRoom(live, room, target, reason)
}

/** Who may still come in once somebody is put out. Two people may share a browser, but its closed pages may be theirs. */
function admittedBeside({ live, room, state }: Seat, target: Place): string[] {
  const closed = otherIdsOf(state, target.person.participantId).filter(
    (id) => !room.placeOfAnybody(id)?.socket,
  )
  const keysOf = (id: string) => state.personKeys[id] ?? []
  // Anybody can watch under the id of somebody who is in the room: what they have done ends nothing for that one.
  const isOther = (id: string) =>
    keysOf(id).length > 0 && !isSamePerson(keysOf(id), keysOf(target.person.participantId))
  return state.admittedIds.filter(
    (id) => !closed.includes(id) && (isOther(id) || !closed.includes(attendeeIdOf(live.platform, id))),
  )
}

/** Whoever was let in from the same browser, and has not come yet, knocks again: it may be their other page. */
function forgetAdmissionsWith({ live, room }: Seat, { personKeys }: Removal) {
  for (const entry of waitingRoomOf(room).entries.values()) {
    const keys = personKeysOf(personOfGuest(live.platform, calledId(entry), entry.proofs))
    if (isLetIn(entry) && isSamePerson(personKeys, keys)) forgetGuest(room, entry)
  }
}

/** Two people may share a browser, but whoever is put out would hear on in it what somebody watches there. */
const isWatchingBeside = (
  removal: Removal,
  { person, standing }: Place,
  keys: readonly PersonKey[],
): boolean =>
  !isViewerId(removal.participantId) &&
  isViewerId(person.participantId) &&
  standing === null &&
  isSamePerson(removal.personKeys, keys)

/** Puts a person out, on whichever pages they are in the room or watch it. Answers the ids of these pages. */
function putOut(seat: Seat, target: Place, reason: Removal['reason']): string[] {
  const { room, state } = seat
  const admittedIds = admittedBeside(seat, target)
  const removal = removalOf(seat, target, reason)
  const pages = [...room.places.values(), ...[...room.audience.seats.values()].map(({ place }) => place)]
  const others = pages.filter((page) => {
    const { participantId: id } = page.person
    const keys = state.personKeys[id] ?? [page.personKey]
    const known = { participantId: doorIdOf(room, page), keys, standing: page.standing }
    const isOther = page !== target && id !== state.hostId && id !== seat.id
    return isOther && (isMeantBy(removal, { admittedIds }, known) || isWatchingBeside(removal, page, keys))
  })
  for (const page of others) needRightOver(seat, page)
  state.admittedIds = admittedIds
  forgetAdmissionsWith(seat, removal)
  remove(seat, target, removal)
  for (const page of others) remove(seat, page, removalOf(seat, page, reason))
  forgetAbsentGuests(seat.live, room)
  return [target, ...others].map(({ person }) => person.participantId)
}

/** As many chat messages as one report stands for. */
const REPORT_COUNTS = 10

export const removalHandlers: Handlers = {
  'meeting-state:kick': (person, seat) => {
    putOut(seat, needRemovable(seat, person), 'removed_by_host')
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
    state.bannedParticipants.push(...putOut(seat, target, 'banned_by_host'))
    room.tell('meeting-state:people-changed', { bannedParticipants: state.bannedParticipants })
    return { ok: true }
  },

  'meeting-state:report': ({ reason, ...person }, { room, state, place }) => {
    const target = room.find(person)
    if (!target) throw notThere()
    const isRead = [...room.places.values()].some(
      (other) => other !== target && other !== place && other.socket && runsRoom(state, other),
    )
    if (!isRead) throw new Denied('no_host', text('No other host is here to read your report.'))
    if (room.chatLimit.waitSeconds(place.personKey) > 0)
      throw new Denied('throttled', text('You have just reported somebody. Please wait a moment.'))
    // Each stands on every host's screen for a while.
    for (let counted = 0; counted < REPORT_COUNTS; counted += 1) room.chatLimit.failed(place.personKey)
    const { participantId, agoraUid } = target.person
    room.tell(
      'meeting-state:participant-reported',
      { participantId, agoraUid, reason: shortText(reason), reporterName: place.person.name },
      { to: 'managers', except: target },
    )
    return { ok: true }
  },
}
