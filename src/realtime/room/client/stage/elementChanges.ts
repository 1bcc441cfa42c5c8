/*
 * Computes the elements of a stage after a change, without touching the store. Live notices and
 * the replay over a fetched list share `changeElementList`, so both give a change the same effect.
 */
import { recordOf } from '@protocol/fields'
import type { StageElement } from '@protocol/room/records'
import { elementMatchesIdOrType, putStageElement, stageElementId } from '../../records/elements/stageElements'

/** One change to the elements of a stage, numbered by the room. */
export type ElementChange = { readonly revision: number | null } & (
  | { readonly kind: 'add'; readonly element: StageElement; readonly isReplacing?: boolean }
  | { readonly kind: 'remove'; readonly elementId?: string; readonly elementType?: string }
  | { readonly kind: 'config' | 'data'; readonly elementId: string; readonly values: Record<string, unknown> }
)

export function changeElementList(
  elements: readonly StageElement[],
  change: ElementChange,
): readonly StageElement[] {
  switch (change.kind) {
    case 'add':
      return change.isReplacing ? [change.element] : putStageElement(elements, change.element)
    case 'remove':
      return elements.filter((shown) => !elementMatchesIdOrType(shown, change.elementId, change.elementType))
    default:
      // `kind` doubles as the name of the field to merge into. The merge is shallow: a nested
      // object in `values` replaces the old one whole. An unknown id changes no element.
      return elements.map((shown) =>
        stageElementId(shown) === change.elementId
          ? { ...shown, [change.kind]: { ...recordOf(shown[change.kind]), ...change.values } }
          : shown,
      )
  }
}

/** Plays changes over a list that the room made meanwhile, leaving out those that are in it already. */
export function replayChanges(
  elements: readonly StageElement[],
  changes: readonly ElementChange[],
  listRevision: number | null,
): readonly StageElement[] {
  // For a list at revision 5, changes 4 and 5 are already in it and 6 is played. An unnumbered
  // change is left out, unless the list has no number either.
  const isNewer = ({ revision }: ElementChange) =>
    listRevision === null || (revision !== null && revision > listRevision)
  // Arrival order matters, as each change works on the result of the one before.
  return changes.filter(isNewer).reduce(changeElementList, elements)
}
