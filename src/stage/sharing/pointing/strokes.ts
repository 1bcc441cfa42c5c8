import { listOf, numberOrNull, recordOf } from '@protocol/fields'
import type { AnnotationStroke } from '@protocol/room/records'
import { clamp } from '@/lib/numbers'

const ERASER_REACH = 0.02

/** A stroke of the vanishing pen stays this long after its last point, and then fades. */
export const VANISH = { afterMs: 2_000, fadeMs: 700 }

export type AnnotationTool = 'pen' | 'text' | 'arrow' | 'vanishing' | 'eraser'

/** A spot on the shared picture, in fractions of its width and height: the same spot on every screen. */
export interface AnnotationPoint {
  x: number
  y: number
}

/** Where a pointer is on the element that listens to it; null beside it. */
export function pointOnPicture(event: {
  currentTarget: Element
  clientX: number
  clientY: number
}): AnnotationPoint | null {
  const { left, top, width, height } = event.currentTarget.getBoundingClientRect()
  const point = { x: (event.clientX - left) / width, y: (event.clientY - top) / height }
  return [point.x, point.y].every((fraction) => fraction >= 0 && fraction <= 1) ? point : null
}

/** The usable points of a stroke that somebody else may have sent. */
export const pointsOf = (stroke: Pick<AnnotationStroke, 'points'>): AnnotationPoint[] =>
  listOf(stroke.points).flatMap((point) => {
    const [x, y] = [numberOrNull(recordOf(point).x), numberOrNull(recordOf(point).y)]
    return x === null || y === null ? [] : [{ x: clamp(x, 0, 1), y: clamp(y, 0, 1) }]
  })

export const annotationPath = (points: readonly AnnotationPoint[] = []): string =>
  points.map(({ x, y }, index) => `${index === 0 ? 'M' : 'L'}${x},${y}`).join(' ')

/** The ids of the strokes that an eraser at this spot touches. */
export const strokesAt = (strokes: readonly AnnotationStroke[], at: AnnotationPoint): string[] =>
  strokes
    .filter((stroke) => pointsOf(stroke).some(({ x, y }) => Math.hypot(x - at.x, y - at.y) <= ERASER_REACH))
    .map(({ id }) => id)
