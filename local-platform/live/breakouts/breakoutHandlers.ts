/*
 * Answers the messages with which pages plan, open, fill and close breakout rooms, and those with
 * which guests call for help. The whole session lives in `state.breakouts`, and the helpers here
 * change it in place. A handler that changes it first checks the caller's rights or seat, then
 * makes the change, and tells the pages last, because they are sent the session as it stands at
 * that moment. People are placed through `seatMembers`, while visits of hosts are kept apart in
 * `visitingHostUids`, so a visit takes no seat.
 */
import { listOf, numberOf, numberOrNull, recordOf } from '@protocol/fields'
import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'
import type { LivePlatform } from '../live'
import { pagesOf } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { rightsOf } from '../rooms/snapshot'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, needSize, type RoomCaller } from '../socket/roomCaller'
import { breakoutOf, breakoutsFor, tellOfBreakouts, tellOfPlaces } from './breakoutAssignments'
import { closeBreakouts, closeStage, runTimers } from './breakoutTimers'

const MAX_ROOMS = 100
const LARGEST_SETTINGS = 5_000

const emptySession = (meetingId: string): BreakoutSession => ({
  meetingId,
  status: 'idle',
  startedAt: null,
  endsAt: null,
  settings: {},
  rooms: [],
})

/**
 * Without a session, pages are sent an empty one, which is not stored in the state.
 */
function tellBreakouts(room: LiveRoom) {
  tellOfBreakouts(room, room.state?.breakouts ?? emptySession(room.key))
  room.changed()
}

/**
 * Stores the empty session that it creates, so callers can change the result and find the change
 * in the state.
 */
const breakoutsOf = ({ state, room }: Pick<RoomCaller, 'state' | 'room'>) =>
  (state.breakouts ??= emptySession(room.key))

/**
 * Also finds rooms that are no longer active. The id comes unchecked from a page; with the strict
 * comparison, a value of another type matches no room and is refused.
 */
function needRoom({ state }: RoomCaller, roomId: unknown): BreakoutRoom {
  const found = state.breakouts?.rooms.find((one) => one.roomId === roomId)
  if (!found) throw notThere()
  return found
}

/**
 * Neither checks rights nor tells anybody: callers do both. The room is only listed; its `endsAt`
 * stays null here.
 */
function addRoom(caller: RoomCaller, name: unknown, timerMinutes?: unknown): BreakoutRoom {
  const session = breakoutsOf(caller)
  if (session.rooms.length >= MAX_ROOMS) {
    throw new Denied('BREAKOUT_ROOM_LIMIT', `You can create up to ${MAX_ROOMS} breakout rooms.`, {
      limit: MAX_ROOMS,
    })
  }
  // Minutes come in, seconds are kept: 5 becomes 300, and 0 is raised to one minute, so 60. Null
  // means that the room has no time of its own.
  const minutes = numberOrNull(timerMinutes)
  const room: BreakoutRoom = {
    roomId: caller.live.platform.records.nextId(),
    roomName: shortText(name, 100).trim() || `Room ${session.rooms.length + 1}`,
    isActive: true,
    endsAt: null,
    timerDuration: minutes === null ? null : Math.max(1, minutes) * 60,
    sourceRoomId: null,
    moderatorId: null,
    visitingHostUids: [],
    participants: [],
  }
  session.rooms.push(room)
  return room
}

interface Seat {
  /** Null means the main room. */
  target: BreakoutRoom | null
  /**
   * Comes straight from a page's request, so `seatMembers` reads each field with a check.
   */
  member: unknown
}

/**
 * Moves people into their breakout rooms and out of all others. If somebody is named twice, the last
 * seat counts.
 */
function seatMembers({ live, state, room }: Pick<RoomCaller, 'live' | 'state' | 'room'>, seats: Seat[]) {
  // Deleting before setting moves a repeated uid to the end of the map. With seats A to room 1, B
  // to room 1, A to room 2, the map holds B, then A with room 2.
  const seated = new Map<string, Seat>()
  for (const seat of seats) {
    const uid = shortText(recordOf(seat.member).odId, 128)
    if (!uid) throw notThere()
    seated.delete(uid)
    seated.set(uid, seat)
  }
  // Everybody named leaves their old seat before any new one is given, so nobody sits in two
  // rooms. For a null target, this removal is the whole move.
  for (const one of breakoutsOf({ state, room }).rooms)
    one.participants = one.participants.filter(({ odId }) => !seated.has(odId))
  // Somebody who has left the meeting comes back to the room that a host has chosen since.
  const { leftBreakouts = {} } = state
  // `leftBreakouts` is keyed by participant id, not by uid, hence the way through `uidOwners` to
  // all pages of the person. An entry follows them to the new room, or goes when they are sent to
  // the main one. Otherwise `returnToBreakout` would put them back into the old room.
  for (const [uid, { target, member }] of seated) {
    const participantId = room.uidOwners.get(uid)
    for (const id of participantId === undefined ? [] : pagesOf(state, participantId))
      if (target && id in leftBreakouts) leftBreakouts[id] = target.roomId
      else delete leftBreakouts[id]
    const { odName, role } = recordOf(member)
    target?.participants.push({
      odId: uid,
      odName: shortText(odName, 100) || 'Guest',
      role: shortText(role, 40) || 'participant',
      joinedAt: live.platform.clock.now(),
      helpRequestedAt: null,
    })
  }
}

/** Seats somebody in the open breakout room of that name, in any letter case; nothing happens when there is none. */
export function moveToOpenBreakout(
  live: LivePlatform,
  room: LiveRoom,
  { person }: Participant,
  name: string,
) {
  const { state } = room
  if (state?.breakouts?.status !== 'active') return
  const target = state.breakouts.rooms.find(
    ({ isActive, roomName }) => isActive && roomName.toLowerCase() === name.toLowerCase(),
  )
  // Returns before `seatMembers`, so with an unknown name the person keeps the seat they have.
  if (!target) return
  seatMembers({ live, room, state }, [{ target, member: { odId: person.agoraUid, odName: person.name } }])
  tellBreakouts(room)
}

const isVisiting = ({ state, participant }: RoomCaller) =>
  state.breakouts?.rooms.some(({ visitingHostUids }) =>
    visitingHostUids.includes(participant.person.agoraUid),
  )

/**
 * Changes the lists without telling anybody; the callers do that once their own change is
 * complete.
 */
function leaveVisit(caller: RoomCaller) {
  const { agoraUid } = caller.participant.person
  for (const room of caller.state.breakouts?.rooms ?? []) {
    room.visitingHostUids = room.visitingHostUids.filter((uid) => uid !== agoraUid)
  }
}

/** Ends a host's visit to a breakout room. Without one, nobody is told anything. */
function endVisit(caller: RoomCaller) {
  if (!isVisiting(caller)) return
  leaveVisit(caller)
  tellBreakouts(caller.room)
}

function visit(caller: RoomCaller, roomId: unknown) {
  needManager(caller)
  // Looked up before the old visit ends: an unknown room throws, and the host stays where they
  // were. Leaving first also keeps a host from visiting two rooms, or being listed twice in one.
  const target = needRoom(caller, roomId)
  leaveVisit(caller)
  target.visitingHostUids.push(caller.participant.person.agoraUid)
  tellBreakouts(caller.room)
}

export const breakoutHandlers: Handlers = {
  'breakout:register-host': ({ visitingRoomId }, caller) => {
    needManager(caller)
    // Checked here because `visit` would throw for a room that has since been removed. Such a host
    // lands in the main room instead.
    if (visitingRoomId && caller.state.breakouts?.rooms.some(({ roomId }) => roomId === visitingRoomId)) {
      visit(caller, visitingRoomId)
    } else {
      // A page that was reloaded starts in the main room.
      endVisit(caller)
    }
  },

  'breakout:create-session': (_, caller) => {
    needManager(caller)
    // An active session is kept, with its rooms and people. In any other status, planned rooms and
    // settings are dropped.
    if (caller.state.breakouts?.status !== 'active') caller.state.breakouts = emptySession(caller.room.key)
    tellBreakouts(caller.room)
  },

  'breakout:clear-rooms': (_, caller) => {
    needManager(caller)
    closeBreakouts(caller)
    caller.state.breakouts = emptySession(caller.room.key)
    tellBreakouts(caller.room)
  },

  'breakout:get-session': (_, { room, state, participant }) => {
    const shown = breakoutsFor(room, state.breakouts ?? emptySession(room.key), rightsOf(state, participant))
    room.tellOne(participant, 'breakout:session-updated', shown)
  },

  'breakout:update-settings': ({ settings }, caller) => {
    needManager(caller)
    // Replaces all settings, so a page has to send those it wants to keep as well.
    breakoutsOf(caller).settings = needSize(recordOf(settings), LARGEST_SETTINGS)
    tellBreakouts(caller.room)
  },

  'breakout:add-rooms': ({ rooms }, caller) => {
    needManager(caller)
    const planned = Array.isArray(rooms) ? rooms : []
    // Counts the whole plan before the first room is added. With 95 rooms, a plan of 6 is refused
    // as a whole, where `addRoom` alone would stop after 5.
    if (breakoutsOf(caller).rooms.length + planned.length > MAX_ROOMS) {
      throw new Denied('BREAKOUT_ROOM_LIMIT', '', { limit: MAX_ROOMS })
    }
    const added = planned.map((plan) => {
      const { name, timerMinutes, participants } = recordOf(plan)
      return { target: addRoom(caller, name, timerMinutes), members: listOf(participants) }
    })
    // One call for all new rooms, so that somebody planned into two of them ends up only in the
    // later one.
    seatMembers(
      caller,
      added.flatMap(({ target, members }) => members.map((member) => ({ target, member }))),
    )
    tellBreakouts(caller.room)
    return { success: true, rooms: added.map(({ target }) => target) }
  },

  'breakout:add-room': ({ roomName }, caller) => {
    needManager(caller)
    const session = breakoutsOf(caller)
    const { individualTimers, timerDuration } = session.settings
    // Without a time of its own, the room would stay open when the others are closed.
    const minutes = individualTimers ? numberOf(timerDuration, 900) / 60 : null
    // `timerDuration` is in seconds, but `addRoom` takes minutes: 900 is passed as 15 and kept as
    // 900 again.
    const { roomId } = addRoom(caller, roomName, minutes)
    if (session.status === 'active') runTimers(caller.live, caller.room, session)
    tellBreakouts(caller.room)
    return { success: true, roomId }
  },

  'breakout:remove-room': ({ roomId }, caller) => {
    needManager(caller)
    const removed = needRoom(caller, roomId)
    const session = breakoutsOf(caller)
    session.rooms = session.rooms.filter((one) => one !== removed)
    closeStage(caller, removed.roomId)
    // Breakouts end with the last open room. Those whose time is up may still be listed.
    const isAnyOpen = session.rooms.some(({ isActive }) => isActive)
    if (session.status === 'active' && !isAnyOpen) closeBreakouts(caller)
    tellBreakouts(caller.room)
    return { success: true }
  },

  'breakout:open-rooms': (_, caller) => {
    needManager(caller)
    const session = breakoutsOf(caller)
    if (session.rooms.length === 0) throw new Denied('BREAKOUT_UNAVAILABLE', 'There are no rooms to open.')
    session.status = 'active'
    const now = caller.live.platform.clock.now()
    // Also identifies this run of the session: `breakout:assign-participant` compares it with the
    // start that a page has seen.
    session.startedAt = now
    runTimers(caller.live, caller.room, session, now)
    tellBreakouts(caller.room)
    return { success: true }
  },

  'breakout:close-rooms': (_, caller) => {
    needManager(caller)
    closeBreakouts(caller)
    tellBreakouts(caller.room)
    return { success: true }
  },

  'breakout:get-limit': () => ({ limit: MAX_ROOMS }),

  'breakout:broadcast-message': ({ message, roomIds }, caller) => {
    needManager(caller)
    const { state, room, participant, live } = caller
    const text = shortText(message, 2000)
    if (!text.trim()) throw new Denied('invalid', 'Please write a message.')
    const notice = { message: text, senderName: participant.person.name, sentAt: live.platform.clock.now() }
    for (const other of room.participants.values()) {
      // Null for people in the main room, and for everybody while the session is not active, so
      // neither get the message. Without a list of `roomIds`, it goes to all open rooms.
      const breakout = breakoutOf(state, other)
      const isMeant = breakout && (!Array.isArray(roomIds) || roomIds.includes(breakout.roomId))
      if (isMeant) room.tellOne(other, 'breakout:broadcast-message', notice)
    }
    return { success: true }
  },

  'breakout:set-room-timer': ({ roomId, durationMinutes }, caller) => {
    needManager(caller)
    const breakout = needRoom(caller, roomId)
    // A missing or too small duration counts as one minute. Before the session is active, only the
    // duration is kept; after that, `endsAt` is set from now, so 10 minutes add 600,000 ms to the
    // clock.
    breakout.timerDuration = Math.max(1, numberOrNull(durationMinutes) ?? 1) * 60
    const session = breakoutsOf(caller)
    if (session.status === 'active') {
      breakout.endsAt = caller.live.platform.clock.now() + breakout.timerDuration * 1000
      runTimers(caller.live, caller.room, session)
    }
    tellBreakouts(caller.room)
  },

  'breakout:assign-participant': ({ roomId, sessionStartedAt, ...member }, caller) => {
    // Without a host, nobody else could bring people back to the main room.
    const { state, participant } = caller
    const isOwnReturn =
      roomId === null &&
      member.odId === participant.person.agoraUid &&
      breakoutOf(state, participant) !== null
    // Guests may only move themselves, only to the main room, and only while the meeting has no
    // host.
    if (!isOwnReturn || state.hostId !== null) needManager(caller)
    const session = breakoutsOf(caller)
    // Keeps a late move from landing in a session that was opened after the page drew its list.
    // Requests that leave out `sessionStartedAt` skip this check.
    if (sessionStartedAt !== undefined && sessionStartedAt !== session.startedAt) {
      throw new Denied('session_changed', 'These breakout rooms have been closed.')
    }
    seatMembers(caller, [{ target: roomId === null ? null : needRoom(caller, roomId), member }])
    tellBreakouts(caller.room)
    return { ok: true }
  },

  'breakout:host-joined-room': ({ roomId }, caller) => visit(caller, roomId),
  'breakout:host-left-room': (_, caller) => endVisit(caller),

  'breakout:request-help': ({ roomId, joinedAt }, caller) => {
    const { room, participant, live } = caller
    const { agoraUid } = participant.person
    const member = needRoom(caller, roomId).participants.find(({ odId }) => odId === agoraUid)
    // `joinedAt` tells this seat from an earlier one in the same room: somebody who was moved out
    // and back has a new time, and the old request is refused.
    if (!member || member.joinedAt !== joinedAt) throw notThere()
    // Asking again keeps the time of the first call, and returns before the limit is charged.
    if (member.helpRequestedAt !== null) return { success: true }
    // A call for help sends all rooms to everybody, so it counts like a chat message.
    if (!room.chatLimit.allow(participant.personKey)) throw new Denied('throttled', '', { retryable: true })
    member.helpRequestedAt = live.platform.clock.now()
    tellOfPlaces(room)
    room.changed()
    return { success: true }
  },

  'breakout:cancel-help': (_, caller) => {
    const { agoraUid } = caller.participant.person
    const members = (caller.state.breakouts?.rooms ?? []).flatMap(({ participants }) => participants)
    const asking = members.filter(
      ({ odId, helpRequestedAt }) => odId === agoraUid && helpRequestedAt !== null,
    )
    // Nothing was open, so the other pages are not bothered.
    if (asking.length === 0) return { success: true }
    for (const member of asking) member.helpRequestedAt = null
    tellOfPlaces(caller.room)
    caller.room.changed()
    return { success: true }
  },

  'breakout:respond-help': ({ roomId, odId }, caller) => {
    needManager(caller)
    const member = needRoom(caller, roomId).participants.find((one) => one.odId === odId)
    if (!member) throw notThere()
    member.helpRequestedAt = null
    // A seat may be kept for somebody whose connection was lost. Then there is no page to notify,
    // but the call is still settled for everybody else.
    const asking = caller.room.participants.get(member.odId)
    if (asking) caller.room.tellOne(asking, 'breakout:help-resolved', { roomId, odId })
    tellBreakouts(caller.room)
    return { success: true }
  },
}
