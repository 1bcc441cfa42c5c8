import { useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { heldElements } from './dismissals'
import type { ShownElement } from './ElementStage'

const isSame = (one: readonly ShownElement[], other: readonly ShownElement[]) =>
  one.length === other.length && one.every(({ element }, index) => element === other[index]?.element)

/** The elements of a stage, and behind them those that have gone while somebody fills in their form here. */
export function useWithHeld(elements: readonly ShownElement[]): readonly ShownElement[] {
  const heldIds = useLive(heldElements)
  const [before, setBefore] = useState(elements)
  const hasGone = ({ element: { id } }: ShownElement) => !elements.some(({ element }) => element.id === id)
  const held = before.filter((shown) => heldIds.includes(shown.element.id) && hasGone(shown))
  const shown = [...elements, ...held]
  if (!isSame(before, shown)) setBefore(shown)
  return shown
}
