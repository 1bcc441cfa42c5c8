import { isForTeam, publicElement } from '@protocol/elementViews'
import type { StageElement } from '@protocol/room/records'
import { putStageElement } from '@/realtime/room/records/elements/stageElements'
import type { Addressees, LiveRoom } from '../rooms/liveRoom'
import type { Stage } from '../rooms/roomState'

/** A stage with the scope by which pages know it. */
interface OnStage {
  scope: string
  stage: Stage
}

/** Numbers a change of a stage: pages put changes and whole stages into order by it. */
const markChange = ({ scope, stage }: OnStage) => ({
  _stageScope: scope,
  _stageRevision: (stage.revision += 1),
})

/** Who is told all of an element, and who only what is for everybody. */
export const readersOf = (element: StageElement): readonly [Addressees, Addressees] => {
  const byAccount = isForTeam(element)
  return [
    { to: 'managers', byAccount },
    { to: 'others', byAccount },
  ]
}

/**
 * Shows everybody an element, in place of the one that has its id. The page that has pressed for it
 * knows the press by `_pressId`.
 */
export function showOnStage(room: LiveRoom, on: OnStage, element: StageElement) {
  const { _pressId, ...kept } = element
  on.stage.elements = putStageElement(on.stage.elements, kept as StageElement)
  const marks = markChange(on)
  const [those, others] = readersOf(element)
  room.tell('meeting-state:element-added', { ...element, ...marks }, those)
  room.tell('meeting-state:element-added', { ...publicElement(element), ...marks }, others)
  room.changed()
}

/** Takes elements off a stage for everybody. The notice names them by their id or their type. */
export function takeOffStage(
  room: LiveRoom,
  on: OnStage,
  isMeant: (element: StageElement) => boolean,
  named: { elementId?: string; elementType?: string },
) {
  on.stage.elements = on.stage.elements.filter((element) => !isMeant(element))
  room.tell('meeting-state:element-removed', { ...named, ...markChange(on) })
  room.changed()
}
