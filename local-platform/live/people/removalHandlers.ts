import { normalizeSpokenName } from '@protocol/oxa/spokenNames'
import { canPresentRole } from '@protocol/roles'
import { isViewerId } from '@protocol/room/viewers'
import { text } from '@/lib/language/text'
import { attendeeIdOf } from '../audience/admissionTokens'
import { heldForMs, isMeantBy } from '../doors/describeEntrant'
import { REFUSAL_TEXTS } from '../doors/entryRefusal'
import { forgetAbsentGuests } from '../doors/forgetAbsentGuests'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { entersAsCohost } from '../rooms/rights'
import { roleOf, runsRoom } from '../rooms/roles'
import type { Removal } from '../rooms/roomState'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needHost, needManager, type RoomCaller } from '../socket/roomCaller'
import { isLetIn } from '../waiting-room/findAdmission'
import { personOfGuest } from '../waiting-room/guestProofs'
import { forgetGuest } from '../waiting-room/keptGuests'
import { calledId } from '../waiting-room/waitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { dropRoles, otherIdsOf } from './carryDecisions'
import { shutDoor } from './controlHandlers'
import { removalNotice } from './identifyEntrant'
import { leaveRoom } from './leaveRoom'
import { needNoStandIn } from './needNoHost'
import { isSamePerson, type PersonKey, personKeysOf } from './personKey'
import { isConnected } from './presence'
import { attendanceOf } from './recognise'

function needRemovable(
  caller: RoomCaller,
  person: { participantId?: unknown; agoraUid?: unknown },
): Participant {
  needManager(caller)
  const target =
    caller.room.find(person) ?? caller.room.anyParticipantOf(shortText(person.participantId, 128))
  if (!target) throw notThere()
  const role = roleOf(caller.state, target.person.participantId)
  if (role === 'owner' || target === caller.participant)
    throw new Denied('not_allowed', text('The host cannot be removed.'))
  needRightOver(caller, target)
  return target
}

/** Only the host may put out people who run the room, also on a page on which they only watch. */
function needRightOver(caller: RoomCaller, target: Participant) {
  const { participantId } = target.person
  const runsIt = roleOf(caller.state, participantId) === 'admin'
  if (!runsIt && !entersAsCohost(caller.state, participantId, target.standing)) return
  needHost(caller)
  needNoStandIn(caller, target)
}

/** The id that the room's door knows somebody by: attendees have another one inside. */
const doorIdOf = ({ audience }: LiveRoom, { person: { participantId } }: Participant): string =>
  audience.seats.get(participantId)?.doorId ?? participantId

const removalOf = (
  { live, room, state }: RoomCaller,
  target: Participant,
  reason: Removal['reason'],
): Removal => ({
  id: live.platform.records.nextId(),
  participantId: doorIdOf(room, target),
  accountUserId: target.person.accountUserId,
  personKeys: state.personKeys[target.person.participantId] ?? [target.personKey],
  reason,
  at: live.platform.clock.now(),
  appointmentId: attendanceOf(state, target.person.participantId)?.appointmentId,
})

/** Puts a page out, keeps the door shut for its person. Its media end with its place. */
function remove({ live, room, state, participant }: RoomCaller, target: Participant, removal: Removal) {
  const { participantId, reason } = removal
  state.removals.push(removal)
  state.admittedIds = state.admittedIds.filter((id) => id !== participantId)
  const { [participantId]: role } = state.roleAssignments
  dropRoles(room, state, participantId)
  // A speaker whom the host has made an attendee still is one when they come back.
  if (role && !canPresentRole(role)) state.roleAssignments[participantId] = role
  // The owner finds the door open at once.
  const heldMs = target.standing === 'owner' ? 0 : heldForMs(removal, removal.at)
  // And is the host again: a guest whom they have left in charge could put them out each time they come.
  if (target.standing === 'owner' && !participant.standing) state.isHostChosen = false
  room.tellOne(target, 'meeting-state:force-disconnect', removalNotice(removal, heldMs))
  leaveRoom(live, room, target, reason)
}

/**
 * The admissions that remain when somebody is put out. Two people may share a browser, so its open
 * pages keep theirs. Its closed pages may be of the person who is put out.
 */
function admittedBeside({ live, room, state }: RoomCaller, target: Participant): readonly string[] {
  const closed = otherIdsOf(state, target.person.participantId).filter(
    (id) => !room.anyParticipantOf(id)?.socket,
  )
  const keysOf = (id: string) => state.personKeys[id] ?? []
  const mayBeTheirs = (id: string) =>
    keysOf(id).length === 0 || isSamePerson(keysOf(id), keysOf(target.person.participantId))
  // Anybody can watch under the id of somebody in the room. When such an attendee is put out, that
  // person's admission stays.
  const hasWatched = (id: string) => mayBeTheirs(id) && closed.includes(attendeeIdOf(live.platform, id))
  return state.admittedIds.filter((id) => !closed.includes(id) && !hasWatched(id))
}

/**
 * People who were let in from the same browser, and have not come yet, must knock again. It may be
 * another page of the same person. Whoever still waits there, and may not come in now, has to go: they
 * could write to the hosts.
 */
function clearWaitingRoomOf({ live, room, state }: RoomCaller, removal: Removal) {
  const code = removal.reason === 'banned_by_host' ? 'PARTICIPANT_BANNED' : 'PARTICIPANT_RECENTLY_REMOVED'
  const refusal = { admitted: false, eventId: removal.id, code, reason: REFUSAL_TEXTS[code] }
  for (const entry of waitingRoomOf(room).entries.values()) {
    const { appointmentId, decision, proofs, socket } = entry
    const participantId = calledId(entry)
    const keys = personKeysOf(personOfGuest(live.platform, participantId, proofs))
    const isMeant = () => isMeantBy(removal, state, { participantId, keys, standing: null, appointmentId })
    if (!decision && isMeant()) socket?.emit('admission-response', refusal)
    else if (!isLetIn(entry) || !isSamePerson(removal.personKeys, keys)) continue
    forgetGuest(room, entry)
  }
}

/**
 * Whether an attendee watches in the browser of somebody who is put out. They must go, too, or that
 * person could hear on.
 */
const isWatchingBeside = (
  removal: Removal,
  { person, standing }: Participant,
  keys: readonly PersonKey[],
): boolean =>
  !isViewerId(removal.participantId) &&
  isViewerId(person.participantId) &&
  standing === null &&
  isSamePerson(removal.personKeys, keys)

/** Puts a person out, on whichever pages they are in the room or watch it. Returns the ids of these pages. */
function putOut(caller: RoomCaller, target: Participant, reason: Removal['reason']): string[] {
  const { room, state } = caller
  const admittedIds = admittedBeside(caller, target)
  const removal = removalOf(caller, target, reason)
  const invitedAs = attendanceOf(state, target.person.participantId)?.invitee
  const pages = [
    ...room.participants.values(),
    ...[...room.audience.seats.values()].map(({ participant }) => participant),
  ]
  const others = pages.filter((page) => {
    const { participantId: id } = page.person
    const keys = state.personKeys[id] ?? [page.personKey]
    // A patient may be there in two tabs, by the links of two appointments. The next one has another name, and
    // another address.
    const isSameName = normalizeSpokenName(page.person.name) === normalizeSpokenName(target.person.name)
    const { appointmentId: own, invitee } = attendanceOf(state, id) ?? {}
    const isSameMail = invitee !== undefined && invitee === invitedAs
    const appointmentId = isSameName || isSameMail ? removal.appointmentId : own
    const known = { participantId: doorIdOf(room, page), keys, standing: page.standing, appointmentId }
    const isOther = page !== target && id !== state.hostId && id !== caller.id
    return isOther && (isMeantBy(removal, { admittedIds }, known) || isWatchingBeside(removal, page, keys))
  })
  for (const page of others) needRightOver(caller, page)
  state.admittedIds = admittedIds
  clearWaitingRoomOf(caller, removal)
  remove(caller, target, removal)
  for (const page of others) remove(caller, page, removalOf(caller, page, reason))
  // Somebody who has switched it off as co-host would walk in again by another browser.
  if (state.hadLobby) shutDoor(caller.live, (one) => one === room)
  forgetAbsentGuests(caller.live, room)
  return [target, ...others].map(({ person }) => person.participantId)
}

/** A report counts like this many chat messages. */
const REPORT_COUNTS = 10

export const removalHandlers: Handlers = {
  'meeting-state:kick': (person, caller) => {
    putOut(caller, needRemovable(caller, person), 'removed_by_host')
    return { ok: true }
  },

  'meeting-state:ban': (person, caller) => {
    const target = needRemovable(caller, person)
    const { state, room } = caller
    // Their account opens the room again: a ban would only hide them from the others.
    if (target.standing === 'owner')
      throw new Denied(
        'not_allowed',
        text('The owner of this room cannot be banned. You can remove them instead.'),
      )
    state.bannedParticipants.push(...putOut(caller, target, 'banned_by_host'))
    room.tell('meeting-state:people-changed', { bannedParticipants: state.bannedParticipants })
    return { ok: true }
  },

  'meeting-state:report': ({ reason, ...person }, { room, state, participant }) => {
    const target = room.find(person)
    if (!target) throw notThere()
    const isRead = [...room.participants.values()].some(
      (other) => other !== target && other !== participant && isConnected(other) && runsRoom(state, other),
    )
    if (!isRead) throw new Denied('no_host', text('No other host is here to read your report.'))
    // Reports are limited, because each one stays on every host's screen for a while.
    if (!room.chatLimit.allow(participant.personKey, REPORT_COUNTS))
      throw new Denied('throttled', text('You have just reported somebody. Please wait a moment.'))
    const { participantId, agoraUid } = target.person
    room.tell(
      'meeting-state:participant-reported',
      { participantId, agoraUid, reason: shortText(reason), reporterName: participant.person.name },
      { to: 'managers', except: target },
    )
    return { ok: true }
  },
}
