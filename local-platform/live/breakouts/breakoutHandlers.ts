import { numberOrNull, recordOf } from '@protocol/fields'
import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { Denied, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, needSize, type Seat } from '../socket/seat'
import { rightsOf } from '../rooms/snapshot'
import { breakoutOf, breakoutsFor, pagesOf, tellOfBreakouts } from './breakoutPlaces'
import { closeBreakouts, closeStage, runTimers } from './breakoutTimers'

const MOST_ROOMS = 100
const LARGEST_SETTINGS = 5_000

const emptySession = (meetingId: string): BreakoutSession => ({
  meetingId,
  status: 'idle',
  startedAt: null,
  endsAt: null,
  settings: {},
  rooms: [],
})

function tellBreakouts(room: LiveRoom) {
  tellOfBreakouts(room, room.state?.breakouts ?? emptySession(room.key))
  room.changed()
}

const breakoutsOf = ({ state, room }: Pick<Seat, 'state' | 'room'>) =>
  (state.breakouts ??= emptySession(room.key))

function needRoom({ state }: Seat, roomId: unknown): BreakoutRoom {
  const found = state.breakouts?.rooms.find((one) => one.roomId === roomId)
  if (!found) throw notThere()
  return found
}

function addRoom(seat: Seat, name: unknown, timerMinutes?: unknown): BreakoutRoom {
  const session = breakoutsOf(seat)
  if (session.rooms.length >= MOST_ROOMS) {
    throw new Denied('BREAKOUT_ROOM_LIMIT', `You can create up to ${MOST_ROOMS} breakout rooms.`, {
      limit: MOST_ROOMS,
    })
  }
  const minutes = numberOrNull(timerMinutes)
  const room: BreakoutRoom = {
    roomId: seat.live.platform.records.nextId(),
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

/** Everybody is in one room at most. */
function seatMember(
  seat: Pick<Seat, 'live' | 'state' | 'room'>,
  target: BreakoutRoom | null,
  member: unknown,
) {
  const { odId, odName, role } = recordOf(member)
  const uid = shortText(odId, 128)
  if (!uid) throw notThere()
  for (const room of breakoutsOf(seat).rooms) {
    room.participants = room.participants.filter((one) => one.odId !== uid)
  }
  // Whoever has gone comes back to where they have been moved meanwhile.
  const { leftBreakouts = {} } = seat.state
  for (const id of pagesOf(seat.state, seat.room.uidOwners.get(uid) ?? ''))
    if (target && id in leftBreakouts) leftBreakouts[id] = target.roomId
    else delete leftBreakouts[id]
  target?.participants.push({
    odId: uid,
    odName: shortText(odName, 100) || 'Guest',
    role: shortText(role, 40) || 'participant',
    joinedAt: seat.live.platform.clock.now(),
    helpRequestedAt: null,
  })
}

/** Seats somebody in the open breakout room of that name, in any letter case; nothing happens when there is none. */
export function moveToOpenBreakout(live: Live, room: LiveRoom, { person }: Place, name: string) {
  const { state } = room
  if (state?.breakouts?.status !== 'active') return
  const target = state.breakouts.rooms.find(
    ({ isActive, roomName }) => isActive && roomName.toLowerCase() === name.toLowerCase(),
  )
  if (!target) return
  seatMember({ live, room, state }, target, { odId: person.agoraUid, odName: person.name })
  tellBreakouts(room)
}

const isVisiting = ({ state, place }: Seat) =>
  state.breakouts?.rooms.some(({ visitingHostUids }) => visitingHostUids.includes(place.person.agoraUid))

function leaveVisit(seat: Seat) {
  const { agoraUid } = seat.place.person
  for (const room of seat.state.breakouts?.rooms ?? []) {
    room.visitingHostUids = room.visitingHostUids.filter((uid) => uid !== agoraUid)
  }
}

/** Whoever visits no room changes nothing by leaving one, and nobody hears of it. */
function endVisit(seat: Seat) {
  if (!isVisiting(seat)) return
  leaveVisit(seat)
  tellBreakouts(seat.room)
}

function visit(seat: Seat, roomId: unknown) {
  needManager(seat)
  const target = needRoom(seat, roomId)
  leaveVisit(seat)
  target.visitingHostUids.push(seat.place.person.agoraUid)
  tellBreakouts(seat.room)
}

export const breakoutHandlers: Handlers = {
  'breakout:register-host': ({ visitingRoomId }, seat) => {
    needManager(seat)
    if (visitingRoomId && seat.state.breakouts?.rooms.some(({ roomId }) => roomId === visitingRoomId)) {
      visit(seat, visitingRoomId)
    } else {
      // A page that was loaded anew starts in the main room.
      endVisit(seat)
    }
  },

  'breakout:create-session': (_, seat) => {
    needManager(seat)
    if (seat.state.breakouts?.status !== 'active') seat.state.breakouts = emptySession(seat.room.key)
    tellBreakouts(seat.room)
  },

  'breakout:clear-rooms': (_, seat) => {
    needManager(seat)
    closeBreakouts(seat)
    seat.state.breakouts = emptySession(seat.room.key)
    tellBreakouts(seat.room)
  },

  'breakout:get-session': (_, { room, state, place }) => {
    const shown = breakoutsFor(room, state.breakouts ?? emptySession(room.key), rightsOf(state, place))
    room.tellOne(place, 'breakout:session-updated', shown)
  },

  'breakout:update-settings': ({ settings }, seat) => {
    needManager(seat)
    breakoutsOf(seat).settings = needSize(recordOf(settings), LARGEST_SETTINGS)
    tellBreakouts(seat.room)
  },

  'breakout:add-rooms': ({ rooms }, seat) => {
    needManager(seat)
    const planned = Array.isArray(rooms) ? rooms : []
    if (breakoutsOf(seat).rooms.length + planned.length > MOST_ROOMS) {
      throw new Denied('BREAKOUT_ROOM_LIMIT', '', { limit: MOST_ROOMS })
    }
    const added = planned.map((plan) => {
      const { name, timerMinutes, participants } = recordOf(plan)
      const room = addRoom(seat, name, timerMinutes)
      for (const member of Array.isArray(participants) ? participants : []) seatMember(seat, room, member)
      return room
    })
    tellBreakouts(seat.room)
    return { success: true, rooms: added }
  },

  'breakout:add-room': ({ roomName }, seat) => {
    needManager(seat)
    const { roomId } = addRoom(seat, roomName)
    tellBreakouts(seat.room)
    return { success: true, roomId }
  },

  'breakout:remove-room': ({ roomId }, seat) => {
    needManager(seat)
    const removed = needRoom(seat, roomId)
    const session = breakoutsOf(seat)
    session.rooms = session.rooms.filter((one) => one !== removed)
    closeStage(seat, removed.roomId)
    // Rooms whose time is up may remain, and nobody can enter those.
    const isAnyOpen = session.rooms.some(({ isActive }) => isActive)
    if (session.status === 'active' && !isAnyOpen) closeBreakouts(seat)
    tellBreakouts(seat.room)
    return { success: true }
  },

  'breakout:open-rooms': (_, seat) => {
    needManager(seat)
    const session = breakoutsOf(seat)
    if (session.rooms.length === 0) throw new Denied('BREAKOUT_UNAVAILABLE', 'There are no rooms to open.')
    session.status = 'active'
    const now = seat.live.platform.clock.now()
    session.startedAt = now
    runTimers(seat.live, seat.room, session, now)
    tellBreakouts(seat.room)
    return { success: true }
  },

  'breakout:close-rooms': (_, seat) => {
    needManager(seat)
    closeBreakouts(seat)
    tellBreakouts(seat.room)
    return { success: true }
  },

  'breakout:get-limit': () => ({ limit: MOST_ROOMS }),

  'breakout:broadcast-message': ({ message, roomIds }, seat) => {
    needManager(seat)
    const { state, room, place, live } = seat
    const text = shortText(message, 2000)
    if (!text.trim()) throw new Denied('invalid', 'Please write a message.')
    const notice = { message: text, senderName: place.person.name, sentAt: live.platform.clock.now() }
    for (const other of room.places.values()) {
      const breakout = breakoutOf(state, other)
      const isMeant = breakout && (!Array.isArray(roomIds) || roomIds.includes(breakout.roomId))
      if (isMeant) room.tellOne(other, 'breakout:broadcast-message', notice)
    }
    return { success: true }
  },

  'breakout:set-room-timer': ({ roomId, durationMinutes }, seat) => {
    needManager(seat)
    const breakout = needRoom(seat, roomId)
    breakout.timerDuration = Math.max(1, numberOrNull(durationMinutes) ?? 1) * 60
    const session = breakoutsOf(seat)
    if (session.status === 'active') {
      breakout.endsAt = seat.live.platform.clock.now() + breakout.timerDuration * 1000
      runTimers(seat.live, seat.room, session)
    }
    tellBreakouts(seat.room)
  },

  'breakout:assign-participant': ({ roomId, sessionStartedAt, ...member }, seat) => {
    needManager(seat)
    const session = breakoutsOf(seat)
    if (sessionStartedAt !== undefined && sessionStartedAt !== session.startedAt) {
      throw new Denied('session_changed', 'These breakout rooms have been closed.')
    }
    seatMember(seat, roomId === null ? null : needRoom(seat, roomId), member)
    tellBreakouts(seat.room)
    return { ok: true }
  },

  'breakout:host-joined-room': ({ roomId }, seat) => visit(seat, roomId),
  'breakout:host-left-room': (_, seat) => endVisit(seat),

  'breakout:request-help': ({ roomId, joinedAt }, seat) => {
    const { room, place, live } = seat
    const { agoraUid } = place.person
    const member = needRoom(seat, roomId).participants.find(({ odId }) => odId === agoraUid)
    if (!member || member.joinedAt !== joinedAt) throw notThere()
    if (member.helpRequestedAt !== null) return { success: true }
    // Everybody gets all rooms with their people each time.
    if (room.chatLimit.waitSeconds(place.personKey) > 0)
      throw new Denied('throttled', '', { retryable: true })
    room.chatLimit.failed(place.personKey)
    member.helpRequestedAt = live.platform.clock.now()
    tellBreakouts(room)
    return { success: true }
  },

  'breakout:cancel-help': (_, seat) => {
    const { agoraUid } = seat.place.person
    const members = (seat.state.breakouts?.rooms ?? []).flatMap(({ participants }) => participants)
    const asking = members.filter(
      ({ odId, helpRequestedAt }) => odId === agoraUid && helpRequestedAt !== null,
    )
    for (const member of asking) member.helpRequestedAt = null
    if (asking.length > 0) tellBreakouts(seat.room)
    return { success: true }
  },

  'breakout:respond-help': ({ roomId, odId }, seat) => {
    needManager(seat)
    const member = needRoom(seat, roomId).participants.find((one) => one.odId === odId)
    if (!member) throw notThere()
    member.helpRequestedAt = null
    const asking = seat.room.places.get(member.odId)
    if (asking) seat.room.tellOne(asking, 'breakout:help-resolved', { roomId, odId })
    tellBreakouts(seat.room)
    return { success: true }
  },
}
