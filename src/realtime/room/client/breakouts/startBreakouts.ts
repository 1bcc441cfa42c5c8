/*
 * Turns a breakout plan into open rooms through socket requests in a fixed order: create the
 * session, clear its rooms, add the planned ones, send the settings, open. Rooms are first
 * requested all together, and one by one only if that request gets no answer. Failures travel as
 * return values: null means success, and anything else goes up to startBreakouts, which clears the
 * rooms and hands the failure to its callback.
 */
import type { RoomAnswer } from '@protocol/room/events'
import type { BreakoutRoom, BreakoutSession, BreakoutSettings } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import type { BreakoutFailure, BreakoutPlan } from '../actions/RoomActions'
import type { RoomCore } from '../RoomCore'
import { type OwnBreakout, readOwnBreakout } from './readOwnBreakout'

const BULK_WAIT_MS = 8_000
/** The most rooms to make one by one: the server has just failed to answer one request. */
const MAX_SINGLE_ROOMS = 20

/**
 * Minutes become seconds with a floor of one minute: a missing timerMinutes gives 15 * 60 = 900,
 * while 0 gives 60. A notifyMinutes of 0 is kept, since only a missing value becomes 1.
 */
function readBreakoutSettings(plan: BreakoutPlan): BreakoutSettings {
  return {
    timerEnabled: !!plan.timerEnabled,
    timerDuration: Math.max(60, (plan.timerMinutes ?? 15) * 60),
    individualTimers: !!plan.useIndividualTimers,
    autoCloseOnTimerEnd: !!plan.autoCloseEnabled,
    endNotificationEnabled: !!plan.notifyBeforeEnd,
    endNotificationMinutes: plan.notifyMinutes ?? 1,
  }
}

interface PlannedRoom {
  name: string
  timerMinutes?: number
  participants: OwnBreakout[]
}

/**
 * People without an id are dropped here, so later steps can rely on odId. A room's own timer
 * survives only with useIndividualTimers and a nonzero value: 0.5 is raised to 1, and 0 leaves the
 * field out.
 */
const readRooms = ({ rooms, useIndividualTimers }: BreakoutPlan): PlannedRoom[] =>
  rooms.map(({ name, timerMinutes, participants = [] }) => ({
    name,
    ...(useIndividualTimers && timerMinutes ? { timerMinutes: Math.max(1, timerMinutes) } : {}),
    participants: participants.map(readOwnBreakout).filter((place) => place !== null),
  }))

/** The next breakout session that fits; null when none comes in time. Asks for one at once. */
function awaitSession(
  { socket, inputs, stay }: RoomCore,
  timeoutMs: number,
  fits: (session: BreakoutSession) => boolean = () => true,
): Promise<BreakoutSession | null> {
  return new Promise((resolve) => {
    const finish = (session: BreakoutSession | null) => {
      clearTimeout(timer)
      socket.off('breakout:session-updated', onSession)
      resolve(session)
    }
    // A session that does not fit is ignored and the wait goes on, so one request can be followed
    // by several updates before the promise settles.
    const onSession = (session: BreakoutSession) => {
      if (fits(session)) finish(session)
    }
    const timer = setTimeout(() => finish(null), timeoutMs)
    // Leaving the room ends the wait early with null, just as the timeout does.
    stay.addEventListener('abort', () => finish(null), { once: true })
    // Listening starts before the request goes out, so that its answer cannot slip past.
    socket.on('breakout:session-updated', onSession)
    socket.emit('breakout:get-session', { meetingId: inputs.meetingId })
  })
}

type OneRoom = Partial<RoomAnswer<'breakout:add-room'>>

/** For a server that did not answer the whole plan: makes each room, then seats the people. Null when all went well. */
async function makeRoomByRoom(
  room: RoomCore,
  rooms: readonly PlannedRoom[],
): Promise<BreakoutFailure | null> {
  const { socket, inputs } = room
  const { meetingId } = inputs
  // All requests go out together, and Promise.all keeps the answers in the order of the rooms,
  // which the lookup by index below needs. The wait grows with the number of rooms: for 20 it is
  // 8,000 + 2,000 = 10,000 ms each.
  const answers = await Promise.all(
    rooms.map(async ({ name }): Promise<OneRoom> => {
      const timeoutMs = BULK_WAIT_MS + 100 * rooms.length
      const question = { meetingId, roomName: name }
      const answer = await sendWithAnswer(socket, 'breakout:add-room', question, timeoutMs)
      return answer ?? { success: false, error: translate('Timed out while creating breakout room.') }
    }),
  )
  // One failed room fails the whole plan before anybody is seated.
  const failed = answers.find(({ success }) => !success)
  if (failed) return failed
  // Updates that arrive while rooms are still being added list too few of them, so only a session
  // with at least the planned number counts.
  const session = await awaitSession(room, BULK_WAIT_MS, (one) => one.rooms.length >= rooms.length)
  if (!session) return { success: false }

  // The id from the answer decides; the position in the session is used only when that id is not
  // found there.
  const find = (index: number): BreakoutRoom | undefined =>
    session.rooms.find(({ roomId }) => roomId === answers[index]?.roomId) ?? session.rooms[index]
  for (const [index, { participants, timerMinutes }] of rooms.entries()) {
    const roomId = find(index)?.roomId
    if (!roomId) continue
    for (const place of participants)
      socket.emit('breakout:assign-participant', { meetingId, ...place, roomId })
    if (timerMinutes)
      socket.emit('breakout:set-room-timer', { meetingId, roomId, durationMinutes: timerMinutes })
  }
  return null
}

/**
 * Any answer is final, even a refusal. An answer with success but 4 rooms for a plan of 5 is
 * returned as a failure too, so callers must test for null and not read success.
 */
async function makeRooms(room: RoomCore, rooms: readonly PlannedRoom[]): Promise<BreakoutFailure | null> {
  const question = { meetingId: room.inputs.meetingId, rooms: [...rooms] }
  const answer: BreakoutFailure | null = await sendWithAnswer(
    room.socket,
    'breakout:add-rooms',
    question,
    BULK_WAIT_MS,
  )
  if (answer) return answer.success && answer.rooms?.length === rooms.length ? null : answer
  // Some rooms may exist already.
  room.socket.emit('breakout:clear-rooms', { meetingId: room.inputs.meetingId })
  return rooms.length > MAX_SINGLE_ROOMS ? { success: false } : makeRoomByRoom(room, rooms)
}

/**
 * Without an answer the rooms may still have opened, so the session's status decides. The first
 * session to arrive within five seconds counts, whatever its status.
 */
async function openRooms(room: RoomCore, count: number): Promise<BreakoutFailure | null> {
  const question = { meetingId: room.inputs.meetingId }
  const answer = await sendWithAnswer(room.socket, 'breakout:open-rooms', question, 15_000 + 20 * count)
  if (answer) return answer.success ? null : answer
  const session = await awaitSession(room, 5_000)
  return session?.status === 'active' ? null : { success: false }
}

/** Makes, fills and opens the rooms. What is half made when something fails is cleared again. */
export async function startBreakouts(
  room: RoomCore,
  plan: BreakoutPlan,
  onFailed?: (answer?: BreakoutFailure) => void,
): Promise<void> {
  const { socket, inputs } = room
  const { meetingId, accountUserId = null } = inputs
  const rooms = readRooms(plan)
  socket.emit('breakout:create-session', { meetingId, hostUserId: accountUserId })
  socket.emit('breakout:clear-rooms', { meetingId })
  let failure = await makeRooms(room, rooms)
  // The settings go out before the rooms open, and only once the rooms exist.
  if (!failure) {
    socket.emit('breakout:update-settings', { meetingId, settings: readBreakoutSettings(plan) })
    failure = await openRooms(room, rooms.length)
  }
  // After the page has left the room, a failure neither clears the rooms nor reaches the callback.
  if (!failure || !room.isLive()) return
  socket.emit('breakout:clear-rooms', { meetingId })
  onFailed?.(failure)
}
