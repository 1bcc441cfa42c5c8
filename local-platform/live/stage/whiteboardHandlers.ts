import { recordOf } from '@protocol/fields'
import { normalizeWhiteboardSession } from '@/realtime/room/records/stage/drawingSurfaces'
import { mayUseWhiteboard } from '../rooms/rights'
import { runsRoom } from '../rooms/roles'
import { Denied, notAllowed } from '../socket/denied'
import { type Handlers, needSize } from '../socket/seat'
import { needStage } from './needStage'

const LARGEST_SESSION = 10_000

export const whiteboardHandlers: Handlers = {
  'meeting-state:whiteboard-session': ({ session, ...payload }, seat) => {
    const { state, room, id, place } = seat
    const { scope, stage } = needStage(seat, payload)
    const isManager = runsRoom(state, place)
    const changes = needSize(recordOf(session), LARGEST_SESSION)
    if (!mayUseWhiteboard(state, id, scope)) throw new Denied('disabled_by_host')
    const isClosing = stage.whiteboardSession.isOpen && changes.isOpen === false
    const { roomUUID } = stage.whiteboardSession
    const isReplacing = !!roomUUID && 'roomUUID' in changes && changes.roomUUID !== roomUUID
    if (!isManager && (isClosing || isReplacing || 'interactive' in changes)) throw notAllowed()
    // Opening and closing say nothing of who may draw: that stays.
    stage.whiteboardSession = normalizeWhiteboardSession({ ...stage.whiteboardSession, ...changes })
    const notice = { whiteboardSession: stage.whiteboardSession, _stageScope: scope }
    room.tell('meeting-state:whiteboard-session-changed', notice)
    room.changed()
  },
}
