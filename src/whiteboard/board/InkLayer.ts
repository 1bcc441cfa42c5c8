import { type Line, SHEET } from '@protocol/whiteboard'
import { paintLine } from './marks'

/** A long repaint pauses after this many lines, so that the pointer and the meeting go on. */
const LINES_AT_ONCE = 100
/** Of the lines that wait for such a repaint, the newest are drawn with every frame. */
const MOST_LOOSE_LINES = 20

/** Finished lines, painted once. */
interface Picture {
  context: CanvasRenderingContext2D
  lines: readonly Line[]
}

function sheetContext(canvas: HTMLCanvasElement, width: number): CanvasRenderingContext2D {
  const scale = width / SHEET.width
  Object.assign(canvas, { width, height: Math.ceil(SHEET.height * scale) })
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  context.scale(scale, scale)
  return context
}

const blankPicture = (width: number): Picture => ({
  context: sheetContext(document.createElement('canvas'), width),
  lines: [],
})

/** The canvas with all lines. A frame costs one copy of the finished ones, however many there are. */
export class InkLayer {
  readonly canvas = document.createElement('canvas')
  #context = sheetContext(this.canvas, SHEET.width)
  #shown = blankPicture(SHEET.width)
  /** The shown picture, or the one that will replace it once it is complete. */
  #growing = this.#shown
  #lines: readonly Line[] = []
  #drawings: readonly Line[] = []
  #isFrameDue = false

  /** The width in device pixels. */
  resize(width: number): void {
    if (width < 1 || width === this.canvas.width) return
    this.#context = sheetContext(this.canvas, width)
    this.#compose()
    this.#paintSoon()
  }

  show(lines: readonly Line[], drawings: readonly Line[]): void {
    this.#lines = lines
    this.#drawings = drawings
    this.#paintSoon()
  }

  #paintSoon(): void {
    if (this.#isFrameDue) return
    this.#isFrameDue = true
    requestAnimationFrame(() => {
      this.#isFrameDue = false
      this.#grow()
      this.#compose()
    })
  }

  #grow(): void {
    const { width } = this.canvas
    const isStillRight =
      this.#growing.context.canvas.width === width &&
      this.#growing.lines.every(({ id, isPast }, index) => {
        const line = this.#lines[index]
        return id === line?.id && isPast === line.isPast
      })
    if (!isStillRight) this.#growing = blankPicture(width)
    const picture = this.#growing
    const added = this.#lines.slice(picture.lines.length, picture.lines.length + LINES_AT_ONCE)
    for (const line of added) paintLine(picture.context, line)
    picture.lines = [...picture.lines, ...added]
    if (picture.lines.length === this.#lines.length) this.#shown = picture
    else {
      // Browsers put painting off until the picture is used, and would then do all of it at once.
      this.#context.drawImage(picture.context.canvas, 0, 0, 1, 1)
      this.#paintSoon()
    }
  }

  #compose(): void {
    const context = this.#context
    const painted = new Set(this.#shown.lines.map(({ id }) => id))
    const loose = this.#lines.slice(-MOST_LOOSE_LINES).filter(({ id }) => !painted.has(id))
    context.clearRect(0, 0, SHEET.width, SHEET.height + 1)
    context.drawImage(this.#shown.context.canvas, 0, 0, SHEET.width, SHEET.height)
    for (const line of [...loose, ...this.#drawings]) paintLine(context, line)
  }
}
