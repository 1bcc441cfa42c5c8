import { type Line, SHEET } from '@protocol/whiteboard'
import { InkPicture, sheetContext } from './InkPicture'
import { paintLine } from './marks'

/** A long repaint pauses after this many lines, so that the pointer and the meeting go on. */
const LINES_AT_ONCE = 100
/** Of the lines that still wait for a repaint, this many of the newest are drawn in every frame. */
const MAX_LOOSE_LINES = 20

/** The canvas with all lines. A frame costs one copy of the finished ones, however many there are. */
export class InkLayer {
  readonly canvas = document.createElement('canvas')
  #context = sheetContext(this.canvas, SHEET.width)
  #shown = new InkPicture(SHEET.width, [])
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
    if (!this.#growing.fits(width, this.#lines)) this.#growing = new InkPicture(width, this.#lines)
    const picture = this.#growing
    picture.add(this.#lines.slice(picture.lines.length, picture.lines.length + LINES_AT_ONCE))
    if (picture.lines.length === this.#lines.length) this.#shown = picture
    else {
      picture.paintNow(this.#context)
      this.#paintSoon()
    }
  }

  #compose(): void {
    const context = this.#context
    const painted = new Set(this.#shown.lines.map(({ id }) => id))
    const loose = this.#lines.slice(-MAX_LOOSE_LINES).filter(({ id }) => !painted.has(id))
    context.clearRect(0, 0, SHEET.width, SHEET.height + 1)
    this.#shown.drawOn(context, 'shared')
    for (const line of [...loose, ...this.#drawings]) paintLine(context, line)
    this.#shown.drawOn(context, 'pale')
  }
}
