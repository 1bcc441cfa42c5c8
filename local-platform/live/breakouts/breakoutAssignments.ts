import type { RoomNoticeName, RoomNotices } from '@protocol/room/events'
import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'
import { isSamePerson, type PersonKey } from '../people/personKey'
import { pagesOf } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isOnlyCounted } from '../rooms/personForOthers'
import { waitsForStream } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import type { RoomState } from '../rooms/roomState'

/**
 * The open breakout room that a participant sits in, or visits as host or co-host. Null for the
 * main room.
 */
export function breakoutOf(state: RoomState, participant: Participant): BreakoutRoom | null {
  const { breakouts } = state
  const { agoraUid } = participant.person
  if (breakouts?.status !== 'active') return null
  const open = breakouts.rooms.filter(({ isActive }) => isActive)
  const mayVisit = runsRoom(state, participant)
  return (
    open.find(({ visitingHostUids }) => mayVisit && visitingHostUids.includes(agoraUid)) ??
    open.find(({ participants }) => participants.some(({ odId }) => odId === agoraUid)) ??
    null
  )
}

/** Whether guests sit in breakout rooms: they do not hear what is said in the main one. */
export const areGuestsApart = ({ state, participants }: LiveRoom): boolean =>
  state !== null &&
  [...participants.values()].some(
    (participant) => !runsRoom(state, participant) && breakoutOf(state, participant) !== null,
  )

/**
 * Whether a person sits in a breakout room on any of their pages, or has left the meeting from one.
 */
export function isSentAway(
  { state, participants }: LiveRoom,
  personKeys: readonly PersonKey[] = [],
): boolean {
  if (state?.breakouts?.status !== 'active') return false
  const { leftBreakouts = {}, breakouts } = state
  const isTheirs = (participantId: string) => isSamePerson(state.personKeys[participantId], personKeys)
  const sitsThere = (participant: Participant) =>
    !runsRoom(state, participant) && breakoutOf(state, participant) !== null
  const isOpen = (id: string) => breakouts.rooms.some(({ isActive, roomId }) => isActive && roomId === id)
  return (
    [...participants.values()].some(
      (participant) => isTheirs(participant.person.participantId) && sitsThere(participant),
    ) ||
    Object.entries(leftBreakouts).some(([participantId, roomId]) => isTheirs(participantId) && isOpen(roomId))
  )
}

/** A breakout room is open to the people in it, and to those who run the meeting. */
export const isBreakoutOpenTo = (state: RoomState, participant: Participant, roomId: string): boolean =>
  state.breakouts?.rooms.some((one) => one.roomId === roomId) === true &&
  (runsRoom(state, participant) || breakoutOf(state, participant)?.roomId === roomId)

/**
 * Whether a participant may use the main stage. From a breakout room, only those may who run the
 * meeting, or share their screen on the main stage. While a planned live stream is off air, its
 * hosts have the stage for themselves.
 */
export const isMainStageOpenTo = (state: RoomState, participant: Participant): boolean =>
  runsRoom(state, participant) ||
  (breakoutOf(state, participant) === null && !waitsForStream(state, participant)) ||
  state.stages['']?.screenShare.presenterId === participant.person.participantId

/** Whether a participant may use the main stage, or that of a breakout room. */
export const isStageOpenTo = (state: RoomState, participant: Participant, scope: string): boolean =>
  scope === '' ? isMainStageOpenTo(state, participant) : isBreakoutOpenTo(state, participant, scope)

/**
 * Tells everybody in the participant's room, be it the main one or a breakout room. People who do
 * not run the meeting get `shown` instead.
 */
export function tellNeighbors<Name extends RoomNoticeName>(
  room: LiveRoom,
  participant: Participant,
  name: Name,
  notice: RoomNotices[Name],
  shown: RoomNotices[Name],
) {
  const { state } = room
  if (state?.breakouts?.status !== 'active') {
    room.tell(name, notice, { to: 'managers', except: participant })
    return room.tell(name, shown, { to: 'others', except: participant })
  }
  const own = breakoutOf(state, participant)
  if (own === null) room.audience.passOn(name, shown, participant)
  for (const other of room.participants.values()) {
    if (other !== participant && breakoutOf(state, other) === own)
      room.tellOne(other, name, runsRoom(state, other) ? notice : shown)
  }
}

/**
 * All breakout rooms with their people. If some are only counted, their names go only to those who
 * run the meeting. So does the name of an empty room, which may be that of a guest who has left.
 */
export function breakoutsFor(
  { state, uidOwners }: LiveRoom,
  breakouts: BreakoutSession,
  reader: { runsRoom: boolean },
): BreakoutSession {
  if (reader.runsRoom || !state) return breakouts
  const isNameless = (uid: string) =>
    state.hostControls.peopleListHidden && isOnlyCounted(state, uidOwners.get(uid) ?? '')
  const rooms = breakouts.rooms.map((one) => ({
    ...one,
    roomName: one.participants.length > 0 ? one.roomName : '',
    participants: one.participants.map((member) =>
      isNameless(member.odId) ? { ...member, odName: '' } : member,
    ),
  }))
  return { ...breakouts, rooms }
}

/** Every change sends the whole session: it is small, and pages find their own room in it. */
export function tellOfBreakouts(room: LiveRoom, breakouts: BreakoutSession) {
  room.tell('breakout:session-updated', breakouts, { to: 'managers' })
  room.tell('breakout:session-updated', breakoutsFor(room, breakouts, { runsRoom: false }), { to: 'others' })
}

/** The same for what guests cause. In a crowd, that is told in steps. */
export const tellOfPlaces = (room: LiveRoom) =>
  room.tellInSteps('breakouts', () => {
    if (room.state?.breakouts) tellOfBreakouts(room, room.state.breakouts)
  })

/**
 * Takes somebody who has left the meeting out of the breakout rooms, so that nobody waits for them
 * or for their help. With `keepsSeat` they have only lost their connection, and come back to their
 * group.
 */
export function leaveBreakouts(room: LiveRoom, participant: Participant, keepsSeat: boolean) {
  const { state } = room
  const breakouts = state?.breakouts
  const { agoraUid, participantId } = participant.person
  const pages = state ? pagesOf(state, participantId) : []
  // Whether the same person has come on a newer page, which has a seat of its own.
  const isBack = pages.slice(pages.indexOf(participantId) + 1).some((id) => room.participantOf(id))
  if (state && !isBack && !runsRoom(state, participant)) {
    const left = breakoutOf(state, participant)
    if (left) state.leftBreakouts = { ...state.leftBreakouts, [participantId]: left.roomId }
  }
  const isThere = breakouts?.rooms.some(
    ({ participants, visitingHostUids }) =>
      visitingHostUids.includes(agoraUid) || participants.some(({ odId }) => odId === agoraUid),
  )
  if (!breakouts || !isThere) return
  for (const one of breakouts.rooms) {
    one.visitingHostUids = one.visitingHostUids.filter((uid) => uid !== agoraUid)
    one.participants = one.participants.flatMap((member) => {
      if (member.odId !== agoraUid) return member
      return keepsSeat && !isBack ? { ...member, helpRequestedAt: null } : []
    })
  }
  tellOfPlaces(room)
}

/** For the seat in a breakout room of somebody who has a new name, or whose page has come back with a new media uid. */
export function changeBreakoutSeat(
  room: LiveRoom,
  uid: string,
  changes: Partial<BreakoutRoom['participants'][number]>,
) {
  const member = room.state?.breakouts?.rooms
    .flatMap(({ participants }) => participants)
    .find(({ odId }) => odId === uid)
  if (!member) return
  Object.assign(member, changes)
  tellOfPlaces(room)
}

/**
 * Puts somebody who opens a new page back into their breakout room. Otherwise they could open the
 * link again to hear what is said in the main room without them.
 */
export function returnToBreakout(room: LiveRoom, { person }: Participant, now: number) {
  const { state } = room
  const { participantId, agoraUid, name } = person
  if (state?.breakouts?.status !== 'active') return
  const { leftBreakouts = {}, breakouts } = state
  const ids = pagesOf(state, participantId)
  // The latest page counts, because hosts move that one. Closed pages keep their places for a
  // while.
  const [latest] = ids
    .flatMap((id) => (id === participantId ? [] : (room.participantOf(id) ?? [])))
    .toSorted((one, other) => (other.cameAt ?? 0) - (one.cameAt ?? 0))
  const leftId = ids.map((id) => leftBreakouts[id]).find((one) => one !== undefined)
  const roomId = leftId ?? (latest && breakoutOf(state, latest)?.roomId)
  state.leftBreakouts = Object.fromEntries(Object.entries(leftBreakouts).filter(([id]) => !ids.includes(id)))
  const target = breakouts.rooms.find((one) => one.isActive && one.roomId === roomId)
  if (!target || target.participants.some(({ odId }) => odId === agoraUid)) return
  // The new seat replaces the one that was kept for a lost connection.
  const isLeft = (odId: string) =>
    !room.participants.has(odId) && ids.includes(room.uidOwners.get(odId) ?? '')
  target.participants = [
    ...target.participants.filter(({ odId }) => !isLeft(odId)),
    { odId: agoraUid, odName: name ?? 'Guest', role: 'participant', joinedAt: now, helpRequestedAt: null },
  ]
  tellOfPlaces(room)
}

/** Frees the seats of people who are gone, also of those whose connection was lost. */
export function freeKeptAssignments(room: LiveRoom, isGone: (participantId: string) => boolean) {
  const breakouts = room.state?.breakouts
  if (!breakouts) return
  delete room.state?.leftBreakouts
  for (const one of breakouts.rooms)
    one.participants = one.participants.filter(
      ({ odId }) => room.participants.has(odId) && !isGone(room.uidOwners.get(odId) ?? ''),
    )
  tellOfPlaces(room)
}
