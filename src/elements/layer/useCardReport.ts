import { useLayoutEffect, useState } from 'react'
import { contentRoom } from '@/stage/contentRoom'
import type { Box } from '@/stage/geometry/boxes'

/** Marks what holds no cards: content that fills the stage, and the shelf of controls. */
export const NO_CARDS = 'data-without-cards'

/** Longer than any card takes to glide in. */
const GLIDE_MS = 600

/** Finds the cards by their pointer events: the boxes around them let presses through. */
function cardsIn(parent: Element): Element[] {
  return [...parent.children].flatMap((child) => {
    if (child.hasAttribute(NO_CARDS)) return []
    return getComputedStyle(child).pointerEvents === 'none' ? cardsIn(child) : [child]
  })
}

function boxOf(card: Element, layer: Element): Box {
  const [{ x, y, width, height }, origin] = [card.getBoundingClientRect(), layer.getBoundingClientRect()]
  return {
    x: Math.round(x - origin.x),
    y: Math.round(y - origin.y),
    width: Math.round(width),
    height: Math.round(height),
  }
}

/** Tells the stage where the cards over it lie, so that slides and shared screens keep clear of them. */
export function useCardReport(hasCards: boolean): (layer: HTMLElement | null) => void {
  const [layer, setLayer] = useState<HTMLElement | null>(null)
  useLayoutEffect(() => {
    if (!layer || !hasCards) return undefined
    let observed: Element[] = []
    let timer = 0
    const measure = () => {
      const cards = cardsIn(layer)
      for (const card of cards) if (!observed.includes(card)) sizes.observe(card)
      for (const card of observed) if (!cards.includes(card)) sizes.unobserve(card)
      observed = cards
      const boxes = cards.map((card) => boxOf(card, layer)).filter(({ width, height }) => width * height > 0)
      if (JSON.stringify(boxes) !== JSON.stringify(contentRoom.get().cards))
        contentRoom.patch({ cards: boxes })
    }
    const measureAndAgain = () => {
      measure()
      window.clearTimeout(timer)
      timer = window.setTimeout(measure, GLIDE_MS)
    }
    const sizes = new ResizeObserver(measureAndAgain)
    const changes = new MutationObserver(measureAndAgain)
    sizes.observe(layer)
    changes.observe(layer, {
      childList: true,
      subtree: true,
      attributeFilter: ['class', 'data-position'],
    })
    measureAndAgain()
    return () => {
      window.clearTimeout(timer)
      sizes.disconnect()
      changes.disconnect()
      contentRoom.patch({ cards: [] })
    }
  }, [layer, hasCards])
  return setLayer
}
