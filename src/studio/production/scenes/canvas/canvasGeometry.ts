import { text } from '@/lib/language/text'
import {
  clampToRange,
  normalizeSceneCanvasItems,
  type SceneCanvasItem,
} from '@/stage/rules/scenes/sceneCanvas'

/** Place and size, in percent of the stage. */
export type CanvasBox = Pick<SceneCanvasItem, 'x' | 'y' | 'w' | 'h'>

/** The positions of the guide lines to which a box has snapped. */
export interface CaughtGuides {
  x?: number
  y?: number
}

export const CANVAS_MIN_ITEM_SIZE = 5
const CANVAS_SNAP_DISTANCE = 1.25
const CANVAS_VERTICAL_GUIDES = [0, 4, 6, 10, 25, 50, 75, 90, 94, 96, 100]
const CANVAS_HORIZONTAL_GUIDES = [0, 6, 8, 10, 25, 50, 75, 88, 92, 94, 100]

/** The letters of a handle name the edges that it moves. */
export const CANVAS_RESIZE_HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type ResizeHandle = (typeof CANVAS_RESIZE_HANDLES)[number]

/** Usual places for a box. */
export const CANVAS_PLACEMENTS: readonly {
  id: string
  label: string
  box: (item: CanvasBox) => CanvasBox
}[] = [
  { id: 'fill', label: text('Fill'), box: () => ({ x: 4, y: 6, w: 92, h: 78 }) },
  { id: 'center', label: text('Center'), box: ({ w, h }) => ({ x: (100 - w) / 2, y: (100 - h) / 2, w, h }) },
  { id: 'left', label: text('Left'), box: () => ({ x: 4, y: 10, w: 44, h: 72 }) },
  { id: 'right', label: text('Right'), box: () => ({ x: 52, y: 10, w: 44, h: 72 }) },
  { id: 'lower-third', label: text('Lower'), box: () => ({ x: 6, y: 76, w: 38, h: 12 }) },
  { id: 'cta', label: text('CTA'), box: () => ({ x: 64, y: 72, w: 28, h: 14 }) },
]

/** Equal for canvases that draw the same. */
export const canvasSignature = (items: readonly SceneCanvasItem[] = []) =>
  JSON.stringify(normalizeSceneCanvasItems(items))

const toTenths = (value: number) => Math.round(value * 10) / 10

/** The box moved, as far as the stage allows. */
export const moveBox = ({ x, y, w, h }: CanvasBox, dx: number, dy: number): CanvasBox => ({
  x: toTenths(clampToRange(x + dx, 0, 100 - w)),
  y: toTenths(clampToRange(y + dy, 0, 100 - h)),
  w,
  h,
})

function resizeSpan(
  start: number,
  size: number,
  by: number,
  movesStart: boolean,
  movesEnd: boolean,
): [number, number] {
  if (movesEnd) return [start, toTenths(clampToRange(size + by, CANVAS_MIN_ITEM_SIZE, 100 - start))]
  if (!movesStart) return [start, size]
  const moved = toTenths(clampToRange(start + by, 0, Math.max(0, start + size - CANVAS_MIN_ITEM_SIZE)))
  return [moved, toTenths(start + size - moved)]
}

/** The box with the edges of a handle moved; the opposite ones stay. */
export function resizeBox(box: CanvasBox, handle: ResizeHandle, dx: number, dy: number): CanvasBox {
  const [x, w] = resizeSpan(box.x, box.w, dx, handle.includes('w'), handle.includes('e'))
  const [y, h] = resizeSpan(box.y, box.h, dy, handle.includes('n'), handle.includes('s'))
  return { x, y, w, h }
}

/** The guide that is nearest to a position; of two, the earlier. */
function nearestGuide(position: number, guides: readonly number[]): { guide?: number; distance: number } {
  const distances = guides.map((guide) => Math.abs(guide - position))
  const distance = Math.min(...distances)
  return { guide: guides[distances.indexOf(distance)], distance }
}

function snapSpan(start: number, size: number, guides: readonly number[]): [start: number, guide?: number] {
  const { guide, distance, offset } = [0, size / 2, size]
    .map((line) => ({ offset: line, ...nearestGuide(start + line, guides) }))
    .reduce((best, line) => (line.distance < best.distance ? line : best))
  if (guide === undefined || distance > CANVAS_SNAP_DISTANCE) return [start]
  return [clampToRange(guide - offset, 0, 100 - size), guide]
}

/** Moves a box onto the guides that its edges or its middle are close to. Its size stays. */
export function snapBox(box: CanvasBox): { box: CanvasBox; guides: CaughtGuides } {
  const [x, vertical] = snapSpan(box.x, box.w, CANVAS_VERTICAL_GUIDES)
  const [y, horizontal] = snapSpan(box.y, box.h, CANVAS_HORIZONTAL_GUIDES)
  return { box: { ...box, x, y }, guides: { x: vertical, y: horizontal } }
}
