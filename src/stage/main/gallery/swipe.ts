import { clamp } from '@/lib/numbers'

const DEAD_ZONE_PX = 8
const TURNS_FROM_PX = 48
/** A swipe goes at least this much farther sideways than up or down. */
const SIDEWAYS_RATIO = 1.5
const RESISTANCE_AT_END = 0.15
const FARTHEST_DRAG = 0.85

/** How far a finger has moved since it touched. */
export interface Travel {
  dx: number
  dy: number
}

export interface Paging {
  page: number
  pageCount: number
}

const isSideways = ({ dx, dy }: Travel) => Math.abs(dx) >= SIDEWAYS_RATIO * Math.abs(dy)
const pageToward = (dx: number, { page, pageCount }: Paging) =>
  clamp(page + (dx < 0 ? 1 : -1), 0, pageCount - 1)

/** What a finger's first movement means. */
export function readIntent(travel: Travel): 'unclear' | 'swipe' | 'scroll' {
  if (Math.max(Math.abs(travel.dx), Math.abs(travel.dy)) < DEAD_ZONE_PX) return 'unclear'
  return isSideways(travel) ? 'swipe' : 'scroll'
}

/** How far the page follows the finger; it resists where no page comes after it. */
export function dragOffset(dx: number, paging: Paging, width: number): number {
  const offset = pageToward(dx, paging) === paging.page ? dx * RESISTANCE_AT_END : dx
  return clamp(offset, -FARTHEST_DRAG * width, FARTHEST_DRAG * width)
}

/** The page that is shown when the finger lifts. */
export const pageAfterSwipe = (travel: Travel, paging: Paging) =>
  Math.abs(travel.dx) >= TURNS_FROM_PX && isSideways(travel) ? pageToward(travel.dx, paging) : paging.page
