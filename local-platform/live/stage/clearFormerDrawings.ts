import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import type { IsFormer } from './clearForNextGuest'

/** Takes away what former guests have drawn over the stages; in a clinic all of it. What is shared there stays. */
export function clearFormerDrawings(room: LiveRoom, state: RoomState, isFormer: IsFormer) {
  for (const [scope, stage] of Object.entries(state.stages)) {
    // A guest may have opened the board.
    const { openedBy: _, ...board } = stage.whiteboardSession
    stage.whiteboardSession = board
    const { strokes } = stage.annotation
    const kept = strokes.filter(({ participantId }) => !isFormer(participantId))
    if (kept.length === strokes.length) continue
    stage.annotation = { ...stage.annotation, strokes: kept }
    if (kept.length === 0) room.tell('meeting-state:annotation-clear', { _stageScope: scope })
    else
      for (const { id: strokeId, participantId } of strokes)
        if (isFormer(participantId))
          room.tell('meeting-state:annotation-erase', { strokeId, _stageScope: scope })
  }
}
