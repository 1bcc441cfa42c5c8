import { type Line, SHEET } from '@protocol/whiteboard'
import { InkPicture, sheetContext } from './InkPicture'
import { paintLine } from './marks'

/** A long repaint pauses after this many points, so that the pointer and the meeting go on. */
const POINTS_AT_ONCE = 5_000
/** Of the lines that still wait for a repaint, the newest with this many points are drawn in every frame. */
const MAX_LOOSE_POINTS = 1_000

/** The first lines that have this many points together, and at least one. */
function takeSome(lines: readonly Line[], mostPoints: number): readonly Line[] {
  let count = 0
  const end = lines.findIndex(({ points }, index) => (count += points.length) > mostPoints && index > 0)
  return end < 0 ? lines : lines.slice(0, end)
}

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
    picture.add(takeSome(this.#lines.slice(picture.lines.length), POINTS_AT_ONCE))
    if (picture.lines.length === this.#lines.length) this.#shown = picture
    else {
      picture.paintNow(this.#context)
      this.#paintSoon()
    }
  }

  #compose(): void {
    const context = this.#context
    const painted = new Set(this.#shown.lines.map(({ id }) => id))
    const waiting = this.#lines.filter(({ id }) => !painted.has(id))
    const loose = takeSome(waiting.toReversed(), MAX_LOOSE_POINTS).toReversed()
    context.clearRect(0, 0, SHEET.width, SHEET.height + 1)
    this.#shown.drawOn(context, 'shared')
    for (const line of [...loose, ...this.#drawings]) paintLine(context, line)
    this.#shown.drawOn(context, 'pale')
  }
}
