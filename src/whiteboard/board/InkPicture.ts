import { type Line, SHEET } from '@protocol/whiteboard'
import { paintLine, takesAway } from './marks'

/** A canvas in the sheet's units. */
export function sheetContext(canvas: HTMLCanvasElement, width: number): CanvasRenderingContext2D {
  const scale = width / SHEET.width
  Object.assign(canvas, { width, height: Math.ceil(SHEET.height * scale) })
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  context.scale(scale, scale)
  return context
}

const paleLayersOf = (lines: readonly Line[]) => [
  ...new Set(lines.flatMap(({ isPast, layer }) => (isPast ? (layer ?? []) : []))),
]

/** Finished lines, painted once. Lines that some eraser spares have a canvas of their own. */
export class InkPicture {
  readonly width: number
  lines: readonly Line[] = []
  readonly #pale: readonly number[]
  readonly #layers = new Map<number | undefined, CanvasRenderingContext2D>()

  /** `all` are the lines that it will contain in the end. */
  constructor(width: number, all: readonly Line[]) {
    this.width = width
    this.#pale = paleLayersOf(all)
  }

  /** Whether the lines painted so far are still right. */
  fits(width: number, all: readonly Line[]): boolean {
    return (
      this.width === width &&
      this.#pale.join() === paleLayersOf(all).join() &&
      this.lines.every(({ id, layer }, index) => id === all[index]?.id && layer === all[index].layer)
    )
  }

  add(lines: readonly Line[]): void {
    for (const line of lines) for (const context of this.#layersFor(line)) paintLine(context, line)
    this.lines = [...this.lines, ...lines]
  }

  /** Lays it on a canvas; what is pale comes beneath all that is there. */
  drawOn(context: CanvasRenderingContext2D, part: 'pale' | 'shared'): void {
    context.globalCompositeOperation = part === 'pale' ? 'destination-over' : 'source-over'
    for (const [layer, { canvas }] of this.#layers)
      if (this.#isPale(layer) === (part === 'pale'))
        // Its height is rounded up to whole pixels: squeezed into the sheet's, ink would blur and move.
        context.drawImage(canvas, 0, 0, SHEET.width, (canvas.height * SHEET.width) / canvas.width)
    context.globalCompositeOperation = 'source-over'
  }

  /**
   * Browsers delay painting until a canvas is used. Using it now spreads the work over several
   * frames.
   */
  paintNow(context: CanvasRenderingContext2D): void {
    for (const { canvas } of this.#layers.values()) context.drawImage(canvas, 0, 0, 1, 1)
  }

  #isPale = (layer: number | undefined) => layer !== undefined && this.#pale.includes(layer)

  #layersFor(line: Line): CanvasRenderingContext2D[] {
    const { kind, layer } = line
    if (kind === 'rub')
      return [...this.#layers].flatMap(([one, context]) =>
        takesAway(line, { layer: one, isPast: this.#isPale(one) }) ? context : [],
      )
    const context = this.#layers.get(layer) ?? sheetContext(document.createElement('canvas'), this.width)
    this.#layers.set(layer, context)
    return [context]
  }
}
