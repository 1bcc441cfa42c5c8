export interface Size {
  width: number
  height: number
}

/** A rectangle in pixels. */
export interface Box extends Size {
  x: number
  y: number
}

export const DEFAULT_TILE_ASPECT = 16 / 9
export const TILE_GAP_PX = 12

export const isPositive = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0

/** The largest size of that shape inside the given one; zero if a number is not positive. */
export function fitAspectBox(width: number, height: number, aspect = DEFAULT_TILE_ASPECT): Size {
  if (![width, height, aspect].every(isPositive)) return { width: 0, height: 0 }
  const fitted = Math.min(width, height * aspect)
  return { width: fitted, height: fitted / aspect }
}

/** The largest box of that shape in the middle of an area: where a picture lies that is shown whole. */
export function containedIn(area: Box, aspect = DEFAULT_TILE_ASPECT): Box {
  const size = fitAspectBox(area.width, area.height, aspect)
  return { ...size, x: area.x + (area.width - size.width) / 2, y: area.y + (area.height - size.height) / 2 }
}
