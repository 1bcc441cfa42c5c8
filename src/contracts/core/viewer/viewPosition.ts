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
export const neighbouringZooms = (zoom: number, steps: readonly number[]) => ({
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

/** The page whose top is nearest to the top of the area, and the position of that edge. */
export function readView(area: Element, pageNodes: PageNodes): { nearest?: number; position?: ViewPosition } {
  const edge = area.getBoundingClientRect().top
  const pages = Array.from(pageNodes, ([page, node]) => {
    const { top, height } = node.getBoundingClientRect()
    return { page, top: top - edge, height }
  }).toSorted((one, other) => one.page - other.page)
  const first = pages.find(({ top, height }) => top + height > 0)
  return {
    nearest: pages.toSorted((one, other) => Math.abs(one.top) - Math.abs(other.top))[0]?.page,
    position: first && { page: first.page, offset: toFraction(-first.top / first.height) },
  }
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
  const { top, height } = node.getBoundingClientRect()
  const distance = top - area.getBoundingClientRect().top + (pageNodes.has(page) ? offset : 1) * height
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
