import { useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { heldElements } from './dismissals'
import type { ShownElement } from './ElementStage'

const isSame = (one: readonly ShownElement[], other: readonly ShownElement[]) =>
  one.length === other.length && one.every(({ element }, index) => element === other[index]?.element)

/**
 * The elements of a stage, and those that have gone while somebody fills in their form here. Of one
 * kind, the later in the list lies over the earlier. A form that is being filled in stays in front.
 * One that was sent gives way to the next element, or buyers would not see the next offer.
 */
export function useWithHeld(elements: readonly ShownElement[]): readonly ShownElement[] {
  const holds = useLive(heldElements).filter(({ isOnlyForStage }) => !isOnlyForStage)
  const [before, setBefore] = useState(elements)
  const isIn = (list: readonly ShownElement[], { element: { id } }: ShownElement) =>
    list.some(({ element }) => element.id === id)
  const holdOf = ({ element: { id } }: ShownElement) => holds.find((hold) => hold.id === id)
  const held = before.filter((shown) => holdOf(shown) && !isIn(elements, shown))
  const isCovered = (shown: ShownElement) => {
    const ofKind = elements.filter(({ element }) => element.type === shown.element.type)
    const wasCovered = ofKind.some((other) => isIn(before.slice(before.indexOf(shown)), other))
    const isNextThere = ofKind.some((other) => !isIn(before, other))
    const wasSent = holdOf(shown)?.isSent === true
    return wasCovered || (wasSent && isNextThere)
  }
  const shown = [...held.filter(isCovered), ...elements, ...held.filter((one) => !isCovered(one))]
  if (!isSame(before, shown)) setBefore(shown)
  return shown
}
