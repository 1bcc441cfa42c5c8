import { prefersReducedMotion } from '@/lib/motion/reducedMotion'

/** The sections of the pages that are mounted, by page index. */
export type PageNodes = Map<number, HTMLElement>

/** The page at the top edge of the view, and how far down that page the edge lies (0 to 1). */
export interface ViewPosition {
  page: number
  offset: number
}

/** A leader's view. A new object is a new position to follow. */
export interface FollowedView extends ViewPosition {
  zoom?: number
  at?: number | string
}

/** The zoom factors of the live views. */
export const CONTRACT_ZOOM_STEPS: readonly number[] = [0.75, 1, 1.25, 1.5, 2]
const ZOOM_TOLERANCE = 0.001

/** The steps next to a zoom; none where it cannot go further. */
export const neighboringZooms = (zoom: number, steps: readonly number[]) => ({
  smaller: steps.findLast((step) => step < zoom - ZOOM_TOLERANCE),
  larger: steps.find((step) => step > zoom + ZOOM_TOLERANCE),
})

const toFraction = (value: number): number => Math.min(1, Math.max(0, value || 0))

/** Where a pointer is on an element, in fractions of its box. */
export function pointOn(element: Element, { clientX, clientY }: { clientX: number; clientY: number }) {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: toFraction((clientX - left) / width), y: toFraction((clientY - top) / height) }
}

/** How far an area is scrolled, from 0 to 1. */
export const scrollFractionOf = ({ scrollTop, scrollHeight, clientHeight }: Element): number =>
  scrollHeight > clientHeight ? toFraction(scrollTop / (scrollHeight - clientHeight)) : 0

/** The picture of a page. The entries listed under it differ from copy to copy. */
const paperOf = (section: Element) => section.querySelector('.hv-contract-sheet') ?? section

/** The position at the top edge of an area. It is the same on each copy and in each window that shows the same lines. */
export function readPosition(area: Element, pageNodes: PageNodes): ViewPosition | undefined {
  const edge = area.getBoundingClientRect().top
  const pages = [...pageNodes].toSorted(([one], [other]) => one - other)
  // Browsers scroll to whole pixels only.
  const first = pages.find(([, node]) => node.getBoundingClientRect().bottom > edge + 1)
  if (!first) return undefined
  const { top, height } = paperOf(first[1]).getBoundingClientRect()
  return { page: first[0], offset: toFraction((edge - top) / height) }
}

/** The page that a position counts as: the one whose top is nearest. */
export function shownPageOf(position: ViewPosition | undefined, pageNodes: PageNodes): number | undefined {
  if (!position || pageNodes.size === 0) return undefined
  const nearest = position.page + Math.round(position.offset)
  return Math.min(nearest, Math.max(...pageNodes.keys()))
}

/** Brings a position to the top of the area. For a page that this copy lacks, that is the end of its last page. */
export function scrollToPosition(
  area: Element,
  pageNodes: PageNodes,
  { page, offset }: ViewPosition,
  motion: 'jump' | 'glide',
): void {
  const node = pageNodes.get(page) ?? pageNodes.get(Math.max(...pageNodes.keys()))
  if (!node) return
  const section = node.getBoundingClientRect()
  const paper = paperOf(node).getBoundingClientRect()
  const onPaper = offset > 0 ? paper.top + offset * paper.height : section.top
  const distance = (pageNodes.has(page) ? onPaper : section.bottom) - area.getBoundingClientRect().top
  const behavior = motion === 'glide' && !prefersReducedMotion() ? 'smooth' : 'instant'
  area.scrollTo({ top: area.scrollTop + distance, behavior })
}

/** Glides to the top of a page; for the viewer's owner, who holds the registry. */
export function scrollToPage(pageNodes: PageNodes, page: number): void {
  const area = pageNodes.get(page)?.parentElement
  if (!area) return
  // On a phone the viewer itself may have been scrolled out of the window.
  if (area.getBoundingClientRect().top < 0)
    area.scrollIntoView({ block: 'start', behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
  scrollToPosition(area, pageNodes, { page, offset: 0 }, 'glide')
}
