import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useEffectEvent, useState } from 'react'
import { ReadingPosition } from './ReadingPosition'
import type { PageRegistry } from './usePageRegistry'
import {
  type FollowedView,
  scrollFractionOf,
  scrollToPosition,
  shownPageOf,
  type ViewPosition,
} from './viewPosition'

export interface ViewerScrollProps extends PageRegistry {
  zoom?: number
  /** Scrolls there whenever it is a new object. */
  followView?: FollowedView | null
  /** Called only when this person moved the view, so that a follower never echoes the leader. */
  onViewChange?: (position: ViewPosition) => void
  onScrollFraction?: (fraction: number) => void
}

/** Moves the viewer's scroll area, keeps its place, and reports where it is. */
export function useViewerScroll(
  area: Element | null,
  pdf: PDFDocumentProxy | null,
  props: ViewerScrollProps,
) {
  const { pageNodes, followView, zoom, setCurrentPage, onViewChange, onScrollFraction } = props
  const [firstPage] = useState(props.currentPage)
  const [kept] = useState(() => new ReadingPosition(pageNodes))

  const tell = (scrolled: Element) => {
    onScrollFraction?.(scrollFractionOf(scrolled))
    const page = shownPageOf(kept.placeOn(scrolled), pageNodes)
    if (page !== undefined) setCurrentPage(page)
  }
  const tellOfLayout = useEffectEvent(tell)
  const report = () => {
    if (!area) return
    const movedTo = kept.noteScroll(area)
    tell(area)
    if (movedTo) onViewChange?.(movedTo)
  }

  useEffect(() => {
    if (!area || !pdf) return undefined
    // Somebody may have begun to scroll while the file opened, so page 0 needs no jump.
    if (firstPage > 0) kept.moveTo(area, { page: firstPage, offset: 0 })
    const watcher = new ResizeObserver(() => {
      if (kept.noteLayout(area)) tellOfLayout(area)
    })
    for (const watched of [area, ...pageNodes.values()]) watcher.observe(watched)
    return () => watcher.disconnect()
  }, [area, pdf, pageNodes, firstPage, kept])

  useEffect(() => {
    if (!area || !pdf || !followView) return undefined
    const frame = requestAnimationFrame(() => {
      kept.moveTo(area, followView)
      tellOfLayout(area)
    })
    return () => cancelAnimationFrame(frame)
  }, [area, pdf, kept, followView, zoom])

  const goToPage = (page: number) => {
    setCurrentPage(page)
    if (area) scrollToPosition(area, pageNodes, { page, offset: 0 }, 'glide')
  }
  return { report, goToPage }
}
