import type { StageElement } from '@protocol/room/records'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Stage } from '../rooms/roomState'

/** Takes elements off a stage for everybody. The notice names them by their id or their type. */
export function takeOffStage(
  room: LiveRoom,
  { scope, stage }: { scope: string; stage: Stage },
  isMeant: (element: StageElement) => boolean,
  named: { elementId?: string; elementType?: string },
) {
  stage.elements = stage.elements.filter((element) => !isMeant(element))
  stage.revision += 1
  const marks = { _stageScope: scope, _stageRevision: stage.revision }
  room.tell('meeting-state:element-removed', { ...named, ...marks })
  room.changed()
}
