import type { Size } from '../../geometry/boxes'
import type { Arrangement, PlacedTile } from './Arrangement'

/** Scrolling is noticed in steps of this size, and tiles are kept ready for more than a step beyond each edge. */
export const SCROLL_STEP_PX = 160
const READY_BEYOND_PX = 2 * SCROLL_STEP_PX

/** The tiles that are on screen or about to be. Only these are drawn and received, however long the strip is. */
export function tilesInView({ tiles, strip }: Arrangement, size: Size, scrolledPx: number): PlacedTile[] {
  if (!strip) return tiles
  const side = strip.axis === 'x' ? 'width' : 'height'
  const start = Math.min(scrolledPx, strip.end - size[side])
  const isNear = ({ box }: PlacedTile) =>
    box[strip.axis] + box[side] > start - SCROLL_STEP_PX &&
    box[strip.axis] < start + size[side] + READY_BEYOND_PX
  return tiles.filter((placed) => !placed.isInStrip || isNear(placed))
}
