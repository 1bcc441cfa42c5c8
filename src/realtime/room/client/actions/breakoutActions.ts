/*
 * Sends the host's breakout commands: starting and closing rooms, adding and removing them, moving
 * people, setting timers and broadcasting. Most methods first check that the room is ready and
 * return false if it is not. A returned true means only that the work was set going, and outcomes
 * arrive later through a callback, a promise or the store. Visiting a room also changes local
 * state, which can move the client to another stage scope.
 */
import type { RoomPayload, RoomRequestName } from '@protocol/room/events'
import { importSpare } from '@/lib/lazy/loadFailure'
import { emitRoomRequest } from '../../delivery/emitRoomRequest'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import { BREAKOUT_ROOM_REQUEST_LIMIT } from '../../records/breakouts'
import { readOwnBreakout } from '../breakouts/readOwnBreakout'
import type { RoomCore } from '../RoomCore'
import { currentScope } from '../state/stages'
import type { BreakoutActions, BreakoutPerson, OnBreakoutAnswer, RequestOutcome } from './RoomActions'

const ANSWER_WAIT_MS = 8_000
const MOVE_WAIT_MS = 10_000

export function createBreakoutActions(room: RoomCore): BreakoutActions {
  const { socket, store, inputs } = room
  const { meetingId } = inputs
  const isReady = () => !!meetingId && room.isLive() && socket.connected

  // The returned boolean and the callback say different things. False means nothing was sent and
  // onAnswer will not be called; after true, onAnswer gets the answer, or success false when none
  // came within the wait.
  function ask<Name extends RoomRequestName>(
    event: Name,
    payload: RoomPayload<Name>,
    onAnswer?: OnBreakoutAnswer,
  ) {
    if (!isReady()) return false
    void sendWithAnswer(socket, event, payload, ANSWER_WAIT_MS).then((answer) =>
      onAnswer?.(answer ?? { success: false }),
    )
    return true
  }

  // Gives false when nothing could be sent, true when the move was sent without asking for an
  // answer, and a promise when sessionStartedAt is given. The check is against undefined, so a
  // start time of 0 still asks for an answer.
  const move = (person: BreakoutPerson | null | undefined, roomId: string, sessionStartedAt?: number) => {
    const place = readOwnBreakout(person)
    if (!isReady() || !place || !roomId) return false
    const assignment = { meetingId, ...place, roomId, immediate: true }
    if (sessionStartedAt === undefined) {
      socket.emit('breakout:assign-participant', assignment)
      return true
    }
    const question = { ...assignment, sessionStartedAt }
    return sendWithAnswer(socket, 'breakout:assign-participant', question, MOVE_WAIT_MS).then(
      (answer): RequestOutcome => answer ?? { ok: false },
    )
  }

  return {
    emitBreakoutStart(plan, { onFailed } = {}) {
      const count = plan.rooms.length
      if (!isReady() || count === 0 || count > BREAKOUT_ROOM_REQUEST_LIMIT) return false
      // The starting code is loaded only when needed, so true is returned before any room exists.
      // The second handler covers a failed load; startBreakouts is given onFailed for what happens
      // after that.
      importSpare(() => import('../breakouts/startBreakouts')).then(
        ({ startBreakouts }) => startBreakouts(room, plan, onFailed),
        () => onFailed?.(),
      )
      return true
    },
    emitBreakoutSetRoomTimer(roomId, minutes) {
      if (!isReady() || !roomId) return false
      // Text is turned into a number and the result is at least 1: "5" gives 5, 0.5 gives 1, and 0
      // or text that is no number falls back to 1.
      const durationMinutes = Math.max(1, Number(minutes) || 1)
      socket.emit('breakout:set-room-timer', { meetingId, roomId, durationMinutes })
      return true
    },
    emitBreakoutMoveParticipant: move,
    emitBreakoutAssign: (person, roomId) => void move(person, roomId),
    emitBreakoutHostRoomTransition(visitedRoomId) {
      // The scope has to be read before the store changes, or there would be nothing to compare
      // with. The stage is synced only if the visit really changed the scope.
      const before = currentScope(room)
      store.set({ visitedRoomId })
      if (currentScope(room) !== before) room.syncStage()
      // The local visit is already stored here, so false means only that the server was not told.
      if (!isReady()) return false
      const hostId = socket.id ?? ''
      if (visitedRoomId)
        socket.emit('breakout:host-joined-room', { meetingId, hostId, roomId: visitedRoomId })
      else socket.emit('breakout:host-left-room', { meetingId, hostId })
      return true
    },
    requestBreakoutRoomLimit() {
      if (!isReady()) return false
      void emitRoomRequest(socket, 'breakout:get-limit', { meetingId }).then((answer) => {
        // An answer without a limit leaves the stored one as it was, while a limit that is present
        // but undefined is stored as null.
        if ('limit' in answer) store.set({ breakoutRoomLimit: answer.limit ?? null })
      })
      return true
    },
    emitBreakoutCloseRooms() {
      if (!isReady()) return false
      socket.emit('breakout:close-rooms', { meetingId })
      return true
    },
    emitBreakoutAddRoom: (roomName, onAnswer) => ask('breakout:add-room', { meetingId, roomName }, onAnswer),
    emitBreakoutRemoveRoom: (roomId, onAnswer) =>
      !!roomId && ask('breakout:remove-room', { meetingId, roomId }, onAnswer),
    // Without roomIds the key is left out. An empty list still counts as given and is sent as an
    // empty list.
    emitBreakoutBroadcastMessage: (message, roomIds, onAnswer) =>
      ask('breakout:broadcast-message', { meetingId, message, ...(roomIds && { roomIds }) }, onAnswer),
  }
}
