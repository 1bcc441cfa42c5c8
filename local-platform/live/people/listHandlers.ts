/*
 * Answers the requests that mark single people in a live room, such as a raised hand, a break, the
 * spotlight or a lock. A handler checks the caller's rights, replaces the list or map in the
 * shared room state, and then tells the pages. Green room, lock and shadow ban share one path,
 * which looks the person up and answers "unchanged" when nothing would differ. Hands and breaks go
 * out in two versions, one for managers and one for the others. Refusals are thrown before the
 * state is touched.
 */
import { canPresentRole } from '@protocol/roles'
import type { RoomNoticeName, RoomNotices } from '@protocol/room/events'
import { breakoutOf } from '../breakouts/breakoutAssignments'
import { marksForOthers } from '../rooms/personForOthers'
import { roleOf, runsRoom } from '../rooms/roles'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, type RoomCaller } from '../socket/roomCaller'
import { changeList, otherIdsOf, type PeopleList, takeOffList } from './carryDecisions'
import { holdWhatIsOff } from './lockControls'
import { needNoHost } from './needNoHost'
import { countReaction } from './noteEngagement'
import { personAt } from './recognise'
import { needStageManager } from './stageRights'

/** Puts a person on one of the room's lists, or takes them off it. */
function setListed(caller: RoomCaller, list: PeopleList, person: unknown, isListed: boolean) {
  needManager(caller)
  const { state, room } = caller
  const participantId = shortText(person, 128)
  // The id must be among the room's identities, but its page need not be there. An own-property
  // check keeps inherited names such as "constructor" from counting as people.
  if (!Object.hasOwn(state.identities, participantId)) throw notThere()
  needNoHost(caller, participantId)
  // Locking somebody who is locked compares true with true and stops here. This keeps doubles out
  // of the list, and the lock handler reads "unchanged" to skip its own step.
  if (state[list].includes(participantId) === isListed) return { ok: true, unchanged: true }
  if (isListed) changeList(room, state, list, [...state[list], participantId])
  else takeOffList(room, state, list, participantId)
  return { ok: true }
}

/** Silences somebody also on the other pages that they have open: they would write on from there. */
function silenceOpenPages({ state, room }: RoomCaller, participantId: string) {
  const { shadowBannedParticipants: silenced } = state
  const person = personAt(state, participantId)
  const isMeant = (id: string) => {
    const page = room.anyParticipantOf(id)
    const isNextPatient = room.isForPatients() && personAt(state, id) !== person
    // Without a page, the first comparison is undefined against null, so ids that are away drop
    // out. Whoever has a standing or runs the room is spared as well.
    return page?.standing === null && !runsRoom(state, page) && !isNextPatient && !silenced.includes(id)
  }
  const others = otherIdsOf(state, participantId).filter(isMeant)
  if (others.length > 0) changeList(room, state, 'shadowBannedParticipants', [...silenced, ...others])
}

/** Tells a changed list. Everybody gets it whole, so in a crowd it is told in steps. */
function tellMarks<Name extends RoomNoticeName>(
  { state, room, participant }: RoomCaller,
  name: Name,
  noticeOf: (marks: ReturnType<typeof marksForOthers>) => RoomNotices[Name],
) {
  room.changed()
  // The notices are built when this callback runs, so a later step sends the lists as they are
  // then, not as they were at the press.
  const isTold = room.tellInSteps(name, () => {
    room.tell(name, noticeOf(state), { to: 'managers' })
    room.tell(name, noticeOf(marksForOthers(state)), { to: 'others' })
  })
  // Tells the person who has changed it at once. Otherwise they would see their press undone until
  // the next step.
  if (!isTold)
    room.tellOne(participant, name, noticeOf(runsRoom(state, participant) ? state : marksForOthers(state)))
}

const tellHands = (caller: RoomCaller) =>
  tellMarks(caller, 'meeting-state:raised-hands-changed', ({ raisedHands }) => ({ raisedHands }))

/** Raised hands, and everything that is said of single people: away, spotlight, green room, locks, categories. */
export const listHandlers: Handlers = {
  'meeting-state:hand-raise': (_, caller) => {
    const { state, participant, room, id, live } = caller
    if (canPresentRole(roleOf(state, id))) throw notAllowed()
    if (!state.hostControls.allowGuestRaiseHand) throw new Denied('disabled_by_host')
    const { agoraUid, name } = participant.person
    const known = state.raisedHands.find(({ participantId }) => participantId === id)
    // A second press keeps the first time: raised at 1000 and pressed again at 5000, the hand
    // still says 1000. The name is taken afresh.
    const hand = { participantId: id, agoraUid, name, raisedAt: known?.raisedAt ?? live.platform.clock.now() }
    state.raisedHands = [...state.raisedHands.filter((one) => one !== known), hand]
    if (!known) countReaction(caller)
    room.tell('meeting-state:hand-raised', hand, { to: 'managers' })
    // The hand was appended last above, so the last entry of the others' version is the same hand,
    // with what they may see of it.
    const shown = marksForOthers(state).raisedHands.at(-1) ?? hand
    room.tell('meeting-state:hand-raised', shown, { to: 'others' })
    room.changed()
    return { ok: true }
  },

  'meeting-state:hand-lower': ({ participantId }, caller) => {
    const { state, id } = caller
    const lowered = shortText(participantId, 128) || id
    if (lowered !== id) needManager(caller)
    const others = state.raisedHands.filter((hand) => hand.participantId !== lowered)
    if (others.length === state.raisedHands.length) return { ok: true, unchanged: true }
    state.raisedHands = others
    tellHands(caller)
    return { ok: true }
  },

  'meeting-state:hands-lower-all': (_, caller) => {
    needManager(caller)
    caller.state.raisedHands = []
    tellHands(caller)
    return { ok: true }
  },

  'meeting-state:brb': ({ participantId, isAway }, caller) => {
    const { state, room, id, live } = caller
    const target = room.participantOf(shortText(participantId, 128) || id)
    if (!target) throw notThere()
    if (target.person.participantId !== id && !runsRoom(state, caller.participant)) throw notAllowed()
    const { participantId: awayId, agoraUid, name } = target.person
    // The earlier entry goes first, so nobody is listed twice. Unlike a raised hand, a repeated
    // press starts the time anew.
    const others = state.brbParticipants.filter((entry) => entry.participantId !== awayId)
    const entry = { participantId: awayId, agoraUid, name, since: live.platform.clock.now() }
    state.brbParticipants = isAway ? [...others, entry] : others
    tellMarks(caller, 'meeting-state:people-changed', ({ brbParticipants }) => ({ brbParticipants }))
    return { ok: true }
  },

  'meeting-state:spotlight': ({ participantId, action }, caller) => {
    needStageManager(caller)
    const { state, room } = caller
    const target = room.participantOf(shortText(participantId, 128))
    if (!target) throw notThere()
    const { participantId: shownId, agoraUid, name } = target.person
    // It is for the stage that the host sees. In a breakout room, nobody would see the others.
    const breakoutId = breakoutOf(state, caller.participant)?.roomId
    const scope = breakoutId ? { stageScope: breakoutId } : {}
    // An entry is known by person and stage together. Somebody spotlighted on the main stage and
    // in breakout "r1" has two entries, and a change from the main stage, where the scope is
    // undefined, leaves the "r1" one.
    const others = state.spotlightedParticipants.filter(
      (entry) => entry.participantId !== shownId || entry.stageScope !== breakoutId,
    )
    state.spotlightedParticipants =
      action === 'spotlight' ? [...others, { participantId: shownId, agoraUid, name, ...scope }] : others
    room.tell('meeting-state:people-changed', { spotlightedParticipants: state.spotlightedParticipants })
    room.changed()
    return { ok: true }
  },

  'meeting-state:green-room': ({ participantId, inGreenRoom }, caller) => {
    needStageManager(caller)
    return setListed(caller, 'greenRoomParticipants', participantId, inGreenRoom === true)
  },

  'meeting-state:participant-lock': ({ participantId, locked }, caller) => {
    const answer = setListed(caller, 'lockedParticipants', participantId, locked === true)
    const target = caller.room.participantOf(shortText(participantId, 128))
    // Only a fresh lock holds what is off. Whoever is away gets on the list, but has no page to
    // hold.
    if (locked === true && !answer.unchanged && target) holdWhatIsOff(caller, target)
    return answer
  },

  'meeting-state:shadow-ban': ({ participantId, banned }, caller) => {
    const answer = setListed(caller, 'shadowBannedParticipants', participantId, banned === true)
    // This runs even if the person was silenced before, so a repeated press also reaches pages
    // opened since.
    if (banned === true) silenceOpenPages(caller, shortText(participantId, 128))
    return answer
  },

  'meeting-state:category-assign': ({ participantId, category }, caller) => {
    needManager(caller)
    const { state, room } = caller
    const target = room.participantOf(shortText(participantId, 128))
    if (!target) throw notThere()
    const { participantId: id } = target.person
    if (category === null) delete state.categoryAssignments[id]
    else state.categoryAssignments[id] = shortText(category, 128)
    room.tell('meeting-state:people-changed', { categoryAssignments: state.categoryAssignments })
    room.changed()
    return { ok: true }
  },
}
