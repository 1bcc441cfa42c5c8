import type { PDFDocumentProxy } from 'pdfjs-dist'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import type { PageRegistry } from './usePageRegistry'
import {
  type FollowedView,
  readView,
  scrollFractionOf,
  scrollToPosition,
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

function onNextFrame(work: () => void) {
  const frame = requestAnimationFrame(work)
  return () => cancelAnimationFrame(frame)
}

/** Moves the viewer's scroll area, and reports where it is. */
export function useViewerScroll(
  area: Element | null,
  pdf: PDFDocumentProxy | null,
  props: ViewerScrollProps,
) {
  const { pageNodes, followView, zoom, setCurrentPage, onViewChange, onScrollFraction } = props
  const [firstPage] = useState(props.currentPage)
  const wasMovedHere = useRef(false)

  const report = () => {
    if (!area) return
    onScrollFraction?.(scrollFractionOf(area))
    const { nearest, position } = readView(area, pageNodes)
    if (nearest !== undefined) setCurrentPage(nearest)
    if (position && wasMovedHere.current) onViewChange?.(position)
  }
  const reportZoom = useEffectEvent(() => onViewChange && report())
  const reportFraction = useEffectEvent((scrolled: Element) => onScrollFraction?.(scrollFractionOf(scrolled)))

  useEffect(() => {
    wasMovedHere.current = false
    // Without a jump to the first page, whoever began to scroll while the file opened stays there.
    if (area && pdf && firstPage > 0)
      scrollToPosition(area, pageNodes, { page: firstPage, offset: 0 }, 'jump')
  }, [area, pdf, pageNodes, firstPage])

  useEffect(() => {
    if (!area || !pdf || !followView) return undefined
    wasMovedHere.current = false
    return onNextFrame(() => {
      scrollToPosition(area, pageNodes, followView, 'jump')
      reportFraction(area)
    })
  }, [area, pdf, pageNodes, followView, zoom])

  useEffect(() => onNextFrame(() => reportZoom()), [zoom])

  const noteMove = () => {
    wasMovedHere.current = true
  }
  const goToPage = (page: number) => {
    noteMove()
    setCurrentPage(page)
    if (area) scrollToPosition(area, pageNodes, { page, offset: 0 }, 'glide')
  }
  return { report, noteMove, goToPage }
}
