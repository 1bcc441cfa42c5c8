import { isOfVisit } from '../clinic/currentVisit'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { takeOffStage } from './changeStage'

/** The kinds that may show a patient's findings, or what the doctor has written for them. */
const DOCUMENTS = ['image', 'presentation', 'video', 'web_overlay', 'talking_point']

/** When one of the earlier patients was last in the room. */
function lastSeenAt({ currentVisit, talks, attendance = {}, personKeys }: RoomState): number {
  const present = currentVisit ?? talks?.at(-1)
  const former = Object.entries(attendance).filter(
    ([id, { isHostOf, names }]) =>
      !isHostOf && !names.some((name) => isOfVisit(present, personKeys[id] ?? [], name)),
  )
  return Math.max(0, ...former.map(([, { stays }]) => stays.at(-1)?.to?.at ?? Infinity))
}

/**
 * Takes off the stage what earlier patients were shown. What the doctor has put there since is for
 * the next one.
 */
export function clearFormerDocuments(room: LiveRoom, state: RoomState) {
  const seenUntil = lastSeenAt(state)
  for (const [scope, stage] of Object.entries(state.stages))
    for (const { id, type, _shownAt = 0 } of stage.elements)
      if (DOCUMENTS.includes(type) && _shownAt < seenUntil)
        takeOffStage(room, { scope, stage }, (element) => element.id === id, { elementId: id })
}
