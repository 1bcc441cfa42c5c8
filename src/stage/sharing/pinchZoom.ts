import { clamp } from '@/lib/numbers'
import type { Size } from '../geometry/boxes'

const SCALE = { least: 1, most: 4 }

/** Measured from the middle of the surface. */
export interface Point {
  x: number
  y: number
}

export interface Zoom extends Point {
  scale: number
}

export const NO_ZOOM: Zoom = { scale: 1, x: 0, y: 0 }

const mean = (values: number[]) => values.reduce((total, value) => total + value, 0) / values.length

function gripOf(fingers: readonly Point[]) {
  const center = { x: mean(fingers.map(({ x }) => x)), y: mean(fingers.map(({ y }) => y)) }
  return { ...center, spread: mean(fingers.map(({ x, y }) => Math.hypot(x - center.x, y - center.y))) }
}

/** The zoom after the fingers have moved: what was under them stays there, and no edge of the picture comes inside. */
export function zoomAfterMove(
  start: { zoom: Zoom; fingers: readonly Point[] },
  fingers: readonly Point[],
  { surface, picture }: { surface: Size; picture: Size },
): Zoom {
  const [before, now] = [gripOf(start.fingers), gripOf(fingers)]
  const growth = before.spread > 0 ? now.spread / before.spread : 1
  const scale = clamp(start.zoom.scale * growth, SCALE.least, SCALE.most)
  const ratio = scale / start.zoom.scale
  const offset = (axis: 'x' | 'y', side: keyof Size) => {
    const limit = Math.max(0, (picture[side] * scale - surface[side]) / 2)
    return clamp(now[axis] + ratio * (start.zoom[axis] - before[axis]), -limit, limit)
  }
  return { scale, x: offset('x', 'width'), y: offset('y', 'height') }
}
