/*
 * Keeps elements that were taken off the stage in the list until their exit animation is over. The
 * comparison happens during render, so a leaving element never misses a frame, and an effect
 * clears the leavers later.
 */
import { useEffect, useState } from 'react'
import { rendererOf } from './elementRenderers'
import type { ShownElement } from './ElementStage'

export type DrawnElement = ShownElement & { isLeaving?: boolean }

const exitMsOf = ({ element }: ShownElement) => rendererOf(element.type)?.exitMs ?? 0

/** The elements of a stage, and behind them those that have just gone and still play their exit. */
export function useWithLeaving(elements: readonly ShownElement[]): DrawnElement[] {
  const [known, setKnown] = useState({ elements, leaving: [] as readonly ShownElement[] })
  const isSame =
    known.elements.length === elements.length &&
    known.elements.every(({ element }, index) => element === elements[index]?.element)
  // An element that returns while leaving is dropped from the leavers, or it would be drawn twice.
  if (!isSame) {
    const hasLeft = (shown: ShownElement) => !elements.some(({ element }) => element.id === shown.element.id)
    const leaving = [...known.leaving, ...known.elements].filter(
      (shown) => exitMsOf(shown) > 0 && hasLeft(shown),
    )
    setKnown({ elements, leaving })
  }

  // One timer serves all leavers: with exits of 200 and 500 ms, both stay for 500.
  const longestMs = Math.max(0, ...known.leaving.map(exitMsOf))
  const leavingIds = known.leaving.map(({ element }) => element.id).join()
  useEffect(() => {
    if (!leavingIds) return undefined
    const timer = setTimeout(() => setKnown((before) => ({ ...before, leaving: [] })), longestMs)
    return () => clearTimeout(timer)
  }, [leavingIds, longestMs])

  return [...elements, ...known.leaving.map((shown) => ({ ...shown, isLeaving: true }))]
}
