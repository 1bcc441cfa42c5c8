import { type Box, fitAspectBox, TILE_GAP_PX } from './boxes'

/** A card may cover the picture rather than shrink it below this share of its usual width. */
const LEAST_SHARE = 0.5

const meet = (one: Box, other: Box) =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height

/** Whether a card lies over the middle of somebody's picture, where the face is. */
export function hidesFace({ x, y, width, height }: Box, cards: readonly Box[]): boolean {
  const face = { x: x + width * 0.3, y: y + height * 0.2, width: width * 0.4, height: height * 0.6 }
  return cards.some((card) => meet(face, card))
}

/**
 * The part of an area where a picture is largest without a card on it, or the whole area if that is
 * too small. `foot` is the height of controls under the picture, `leastShare` of its usual width what
 * it must keep.
 */
export function clearOf(area: Box, cards: readonly Box[], foot = 0, leastShare = LEAST_SHARE): Box {
  const pictureWidth = ({ width, height }: Box) => fitAspectBox(width, height - foot).width
  const obstacles = cards.filter((card) => meet(area, card))
  if (obstacles.length === 0) return area
  const lefts = [area.x, ...obstacles.map(({ x, width }) => x + width + TILE_GAP_PX)]
  const rights = [area.x + area.width, ...obstacles.map(({ x }) => x - TILE_GAP_PX)]
  const tops = [area.y, ...obstacles.map(({ y, height }) => y + height + TILE_GAP_PX)]
  const bottoms = [area.y + area.height, ...obstacles.map(({ y }) => y - TILE_GAP_PX)]
  const free = lefts
    .flatMap((x) => rights.map((right) => ({ x, width: right - x })))
    .flatMap((across) => tops.flatMap((y) => bottoms.map((bottom) => ({ ...across, y, height: bottom - y }))))
    .filter((box) => pictureWidth(box) > 0 && !obstacles.some((card) => meet(box, card)))
  const best = free.reduce<Box | null>(
    (one, other) => (one && pictureWidth(one) >= pictureWidth(other) ? one : other),
    null,
  )
  return best && pictureWidth(best) >= leastShare * pictureWidth(area) ? best : area
}
