import { useLayoutEffect, useState } from 'react'

/** At this width and below the style sheet stacks the zones in rows. */
const NARROW_STAGE_PX = 560

const isNarrow = (root: HTMLElement) => root.offsetWidth > 0 && root.offsetWidth <= NARROW_STAGE_PX

/** Shrinks the stacked cards until they fit; where that would make them unreadable, lets them scroll. */
function fitCards(root: HTMLElement, safeArea: HTMLElement, overlay: HTMLElement, leastFontPx: number) {
  const below = (root.parentElement?.clientHeight ?? 0) - root.offsetTop - root.offsetHeight
  safeArea.style.setProperty('--hve-frame-top', `${Math.max(0, root.offsetTop)}px`)
  safeArea.style.setProperty('--hve-frame-bottom', `${Math.max(0, below)}px`)

  const fit = isNarrow(root) ? Math.min(1, safeArea.offsetHeight / Math.max(1, overlay.offsetHeight)) : 1
  const fontPx = Number.parseFloat(getComputedStyle(overlay).fontSize) || leastFontPx
  const scrolls = fit < Math.min(1, leastFontPx / fontPx)
  safeArea.toggleAttribute('data-scroll', scrolls)
  if (scrolls || fit === 1) overlay.style.removeProperty('--hve-phone-scale')
  else overlay.style.setProperty('--hve-phone-scale', String(fit))
}

/** Calls back before the next paint, and whenever one of the boxes changes its size. */
function watchSizes(boxes: readonly (Element | null)[], measure: () => void): () => void {
  measure()
  const observer = new ResizeObserver(measure)
  for (const box of boxes) if (box) observer.observe(box, { box: 'border-box' })
  return () => observer.disconnect()
}

/** Whether the stage is a narrow one; null until it has been measured. */
export function useIsNarrow(root: HTMLElement | null): boolean | null {
  const [narrow, setNarrow] = useState<boolean | null>(null)
  useLayoutEffect(() => (root ? watchSizes([root], () => setNarrow(isNarrow(root))) : undefined), [root])
  return narrow
}

/** Keeps the cards inside a narrow stage. */
export function useFittedCards(root: HTMLElement | null, frame: object | null): void {
  useLayoutEffect(() => {
    const safeArea = root?.querySelector<HTMLElement>('.hve-safe-area')
    const overlay = root?.querySelector<HTMLElement>('.hve-overlay')
    if (!root || !safeArea || !overlay) return undefined
    const boxes = [root, root.parentElement, safeArea, overlay]
    return watchSizes(boxes, () => fitCards(root, safeArea, overlay, frame ? 4 : 7))
  }, [root, frame])
}
