import { isOfVisit } from '../clinic/currentVisit'
import type { LiveRoom } from '../rooms/liveRoom'
import { emptySurface, type RoomState } from '../rooms/roomState'
import { takeOffStage } from './changeStage'
import { setShare } from './screenShares'

/** The kinds that may show a patient's findings, or what the doctor has written for them. */
const DOCUMENTS = ['image', 'presentation', 'video', 'web_overlay', 'talking_point']

/** Whether somebody is the present patient, or has come along. */
function isPresent({ currentVisit, talks, attendance = {}, personKeys }: RoomState, id: string): boolean {
  const present = currentVisit ?? talks?.at(-1)
  return !!attendance[id]?.names.some((name) => isOfVisit(present, personKeys[id] ?? [], name))
}

/** When one of the earlier patients was last in the room. */
function lastSeenAt(state: RoomState): number {
  const former = Object.entries(state.attendance ?? {}).filter(
    ([id, { isHostOf }]) => !isHostOf && !isPresent(state, id),
  )
  return Math.max(0, ...former.map(([, { stays }]) => stays.at(-1)?.to?.at ?? Infinity))
}

/**
 * Takes off the stage what earlier patients were shown, also on the doctor's shared screen. What the
 * doctor has put there since is for the next one.
 */
export function clearFormerDocuments(room: LiveRoom, state: RoomState) {
  const seenUntil = lastSeenAt(state)
  for (const [scope, stage] of Object.entries(state.stages)) {
    for (const { id, type, _shownAt = 0 } of stage.elements)
      if (DOCUMENTS.includes(type) && _shownAt < seenUntil)
        takeOffStage(room, { scope, stage }, (element) => element.id === id, { elementId: id })
    const { isSharing, presenterId, startedAt } = stage.screenShare
    if (isSharing && (startedAt ?? 0) < seenUntil && !isPresent(state, presenterId ?? ''))
      setShare(room, { scope, stage }, { ...emptySurface().screenShare, hasEndedForNext: true })
  }
}
