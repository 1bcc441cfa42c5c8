import { getStroke } from 'perfect-freehand'
import { type Line, type Mark, type Point, type Rgb, SHEET, type TextBox } from '@protocol/whiteboard'

/**
 * Large, because phones show the sheet much smaller: even the smallest size must be readable there.
 */
export const fontSizeOf = ({ size }: Pick<TextBox, 'size'>): number => 20 + 2 * size
export const TEXT_LINE_HEIGHT = 1.25
export const TEXT_FAMILY = '"Inter Variable", Inter, system-ui, sans-serif'

export const cssColor = (color: Rgb): string => `rgb(${color.join(' ')})`
export const isLine = (mark: Mark): mark is Line => mark.kind !== 'text'
export const isTextBox = (mark: Mark): mark is TextBox => mark.kind === 'text'

/** Unique among all who draw. */
export const newMarkId = (): string =>
  Array.from(crypto.getRandomValues(new Uint32Array(2)), (part) => part.toString(36)).join('-')

function outlineOf({ points, size, kind }: Line): Path2D {
  const shape = { size, thinning: kind === 'ink' ? 0.25 : 0, streamline: 0.3, last: true }
  const outline = getStroke(
    points.map(([x, y]) => [x, y]),
    shape,
  )
  const path = new Path2D()
  for (const [index, [x = 0, y = 0]] of outline.entries()) {
    const [nextX = x, nextY = y] = outline[(index + 1) % outline.length] ?? []
    path.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2)
  }
  return path
}

/** Marks from an earlier guest are pale. Only hosts see them. */
export const opacityOf = ({ isPast }: Mark): number => (isPast ? 0.4 : 1)

const outlines = new WeakMap<Line, Path2D>()

/** Paints a line, in the sheet's units. */
export function paintLine(context: CanvasRenderingContext2D, line: Line): void {
  const outline = outlines.get(line) ?? outlineOf(line)
  outlines.set(line, outline)
  context.globalCompositeOperation = line.kind === 'ink' ? 'source-over' : 'destination-out'
  context.fillStyle = cssColor(line.color)
  context.globalAlpha = opacityOf(line)
  context.fill(outline)
  context.globalAlpha = 1
  context.globalCompositeOperation = 'source-over'
}

/** Paints a text box as the page shows it, in the sheet's units. */
export function paintText(context: CanvasRenderingContext2D, box: TextBox): void {
  const [[x, y], lineHeight] = [box.at, fontSizeOf(box) * TEXT_LINE_HEIGHT]
  context.font = `500 ${fontSizeOf(box)}px ${TEXT_FAMILY}`
  context.textBaseline = 'middle'
  context.fillStyle = cssColor(box.color)
  context.globalAlpha = opacityOf(box)
  for (const [row, words] of box.text.split('\n').entries())
    context.fillText(words, x, y + (row + 0.5) * lineHeight)
  context.globalAlpha = 1
}

const heightOf = (box: TextBox) => box.text.split('\n').length * fontSizeOf(box) * TEXT_LINE_HEIGHT

/** A text box of its own, under another with which it shared its place. */
export function placeBelow(other: TextBox, box: TextBox): TextBox {
  const y = Math.min(other.at[1] + heightOf(other), SHEET.height - heightOf(box))
  return { ...box, id: newMarkId(), at: [box.at[0], Math.max(0, y)] }
}

function distanceToSegment([x, y]: Point, [fromX, fromY]: Point, [toX, toY]: Point): number {
  const [dx, dy] = [toX - fromX, toY - fromY]
  const along = ((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy || 1)
  const share = Math.max(0, Math.min(1, along))
  return Math.hypot(x - fromX - share * dx, y - fromY - share * dy)
}

const passesBy = ({ points, size }: Line, spot: Point, reach: number): boolean =>
  points.some(
    (point, index) => distanceToSegment(spot, points[index - 1] ?? point, point) <= size / 2 + reach,
  )

/** What is left of an eraser's line so that it takes away nothing of some others. */
export function partsBeside(rub: Line, spared: readonly Line[]): Line[] {
  const parts: Point[][] = [[]]
  for (const [index, spot] of rub.points.entries()) {
    const [x, y] = rub.points[index - 1] ?? spot
    const reach = rub.size / 2 + Math.hypot(spot[0] - x, spot[1] - y)
    if (spared.some((line) => passesBy(line, spot, reach))) parts.push([])
    else parts.at(-1)?.push(spot)
  }
  return parts
    .filter(({ length }) => length > 0)
    .map((points, index) => ({ ...rub, points, id: index === 0 ? rub.id : newMarkId() }))
}

/** Whether an eraser's line takes away ink that it passes by. */
export const takesAway = ({ spares }: Line, ink: { layer?: number; isPast?: boolean }): boolean =>
  spares ? ink.layer === undefined || !spares.includes(ink.layer) : !ink.isPast

/** The pencil lines that the room sees within reach of a spot: what has been rubbed out there does not count. */
export function linesAt(marks: readonly Mark[], spot: Point, reach: number): Line[] {
  const there = marks.filter(isLine).filter((line) => passesBy(line, spot, line.kind === 'rub' ? 0 : reach))
  const isGone = (ink: Line, index: number) =>
    there.slice(index + 1).some((line) => line.kind === 'rub' && takesAway(line, ink))
  return there.filter((line, index) => line.kind === 'ink' && !line.isPast && !isGone(line, index))
}
