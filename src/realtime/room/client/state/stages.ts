/*
 * Finds which stage the page shows and makes changed copies of the record of stages. Readers go
 * through `stageIn`, which gives the shared empty stage for an unknown scope, so a stage needs no
 * setup before its first change.
 */
import { idText } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { breakoutChannelOf } from '../breakouts/breakoutChannel'
import type { RoomCore } from '../RoomCore'
import { EMPTY_STAGE, type RoomStage, type RoomState } from './RoomState'

type Stages = RoomState['stages']

/** The stage that this page shows: that of the breakout room it is in or visits, else the main one, "". */
export function stageScopeOf({ about, breakoutSession, visitedRoomId }: RoomState): string {
  // A visit counts only while the session is active and still lists the room; otherwise the page
  // falls back to its own breakout room, or to the main stage.
  const isVisitOpen =
    breakoutSession?.status === 'active' &&
    breakoutSession.rooms.some(({ roomId }) => roomId === visitedRoomId)
  if (visitedRoomId && isVisitOpen) return visitedRoomId
  return (about && breakoutChannelOf(breakoutSession, about)?.roomId) ?? ''
}

export const currentScope = ({ store }: RoomCore): string => stageScopeOf(store.get())

export const stageIn = (stages: Stages, scope: string): RoomStage => stages[scope] ?? EMPTY_STAGE

export function changeStage(stages: Stages, scope: string, changes: Partial<RoomStage>): Stages {
  return { ...stages, [scope]: { ...stageIn(stages, scope), ...changes } }
}

/** Says what one stage shows now. */
export function setStage(
  { store }: Pick<RoomCore, 'store'>,
  scope: unknown,
  changes: Partial<RoomStage>,
): void {
  store.change('stages', (stages) => changeStage(stages, idText(scope), changes))
}

export function changeElements(
  stages: Stages,
  scope: string,
  change: (elements: readonly StageElement[]) => readonly StageElement[],
): Stages {
  const held = stageIn(stages, scope).elements
  const elements = change(held)
  // Returning the same array from `change` means that nothing happened: the record keeps its
  // identity, and the store then tells nobody.
  return elements === held ? stages : changeStage(stages, scope, { elements })
}
