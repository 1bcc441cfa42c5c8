import { isForTeam, publicElement, withoutSigners } from '@protocol/elementViews'
import type { RoomNoticeName, RoomNotices } from '@protocol/room/events'
import type { StageElement } from '@protocol/room/records'
import { putStageElement } from '@/realtime/room/records/elements/stageElements'
import { isStageOpenTo } from '../breakouts/breakoutAssignments'
import type { LiveRoom } from '../rooms/liveRoom'
import { runsRoomByAccount } from '../rooms/roles'
import type { Stage } from '../rooms/roomState'
import { hiddenSignerOf, isSigner } from './hiddenSigner'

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

/**
 * Tells of an element on a stage: `whole` to those who see all of it, and `shown` to the others.
 */
export function tellOfElement<Name extends RoomNoticeName>(
  room: LiveRoom,
  { scope }: Pick<OnStage, 'scope'>,
  element: StageElement,
  name: Name,
  { whole, shown }: Record<'whole' | 'shown', RoomNotices[Name]>,
) {
  const { state } = room
  const byAccount = isForTeam(element)
  room.tell(name, whole, { to: 'managers', byAccount })
  const signerId = state && hiddenSignerOf(state, element)
  if (!state || signerId === null) return room.tell(name, shown, { to: 'others', byAccount })
  const signer = [...room.participants.values()].find(
    (participant) =>
      isSigner(signerId, participant) &&
      !runsRoomByAccount(state, participant) &&
      isStageOpenTo(state, participant, scope),
  )
  const withoutThem = withoutSigners({ ...shown }) as RoomNotices[Name]
  room.tell(name, withoutThem, { to: 'others', byAccount, except: signer })
  if (signer) room.tellOne(signer, name, shown)
}

/**
 * Shows everybody an element, in place of the one that has its id. The page that has pressed for it
 * knows the press by `_pressId`.
 */
export function showOnStage(room: LiveRoom, on: OnStage, element: StageElement) {
  const { _pressId, ...kept } = element
  on.stage.elements = putStageElement(on.stage.elements, kept as StageElement)
  const marks = markChange(on)
  tellOfElement(room, on, element, 'meeting-state:element-added', {
    whole: { ...element, ...marks },
    shown: { ...publicElement(element), ...marks },
  })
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
