/*
 * Handles a page's message about the whiteboard of one stage. The sent session is first cut down
 * to known fields, and its board is checked against the stored one. Those changes are then
 * compared with the stage's present session to decide whether this participant may make them.
 * Every refusal is thrown before the stage is written, so a refused message changes nothing and
 * the room hears nothing.
 */
import { recordOf } from '@protocol/fields'
import type { WhiteboardState } from '@protocol/room/records'
import { normalizeWhiteboardSession } from '@/realtime/room/records/stage/drawingSurfaces'
import { mayUseWhiteboard } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { type Handlers, type RoomCaller, shortText } from '../socket/roomCaller'
import { BOARDS } from '../whiteboard/boards'
import { needStage } from './needStage'

const WORDS = ['openedBy', 'openedAt', 'closedAt']

/** Accepts only the stage's own board. A made-up one would keep everybody from it. */
function needBoard({ live, room, state }: RoomCaller, stageScope: string, roomUUID: unknown): string | null {
  // An empty value means no board and skips the lookup; in the handler, null still counts as
  // replacing a board already set.
  if (!roomUUID) return null
  const board = live.platform.records
    .of(BOARDS)
    .find({ roomId: room.id, sittingId: state.sittingId, stageScope })
  // Also refuses when the stage has no stored board, since undefined never equals the given id.
  if (board?.id !== roomUUID) throw notThere()
  return board.id
}

/** What a page says of its board. Everybody gets all of it, so nothing else is kept. */
function readChanges(caller: RoomCaller, stageScope: string, session: unknown): Partial<WhiteboardState> {
  // Fields left out stay out of the result, because the handler tests with `in` and spreads it
  // over the old session.
  const { roomUUID, isOpen, interactive, ...more } = recordOf(session)
  const words = WORDS.filter((name) => name in more).map((name) => [name, shortText(more[name], 200)])
  return {
    ...Object.fromEntries(words),
    ...(roomUUID !== undefined && { roomUUID: needBoard(caller, stageScope, roomUUID) }),
    ...(isOpen !== undefined && { isOpen: isOpen === true }),
    ...(interactive !== undefined && { interactive: interactive === true }),
  }
}

export const whiteboardHandlers: Handlers = {
  'meeting-state:whiteboard-session': ({ session, ...payload }, caller) => {
    const { state, room, id, participant } = caller
    const { scope, stage } = needStage(caller, payload)
    const isManager = runsRoom(state, participant)
    if (!mayUseWhiteboard(state, id, scope)) throw new Denied('disabled_by_host')
    const changes = readChanges(caller, scope, session)
    const isClosing = stage.whiteboardSession.isOpen && changes.isOpen === false
    // Only the step from closed to open sets the time; repeating isOpen: true on an open board
    // keeps the earlier one.
    if (changes.isOpen && !stage.whiteboardSession.isOpen) changes._shownAt = caller.live.platform.clock.now()
    const { roomUUID } = stage.whiteboardSession
    const isReplacing = !!roomUUID && 'roomUUID' in changes && changes.roomUUID !== roomUUID
    // Others who may use the whiteboard can open it and set a first board, but sending
    // `interactive` is refused even if its value is unchanged.
    if (!isManager && (isClosing || isReplacing || 'interactive' in changes)) throw notAllowed()
    // Opening and closing say nothing of who may draw: that stays.
    stage.whiteboardSession = normalizeWhiteboardSession({ ...stage.whiteboardSession, ...changes })
    const notice = { whiteboardSession: stage.whiteboardSession, _stageScope: scope }
    room.tell('meeting-state:whiteboard-session-changed', notice)
    room.changed()
  },
}
