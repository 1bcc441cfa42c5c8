import { degrees, type PDFDocument, type PDFPage, rgb } from './pdfLib'
import type { Typeface } from './Typeface'

export const INK = rgb(0.09, 0.125, 0.2)
export const MUTED = rgb(0.39, 0.45, 0.55)
export const HAIRLINE = rgb(0.8, 0.84, 0.88)
const ACCENT = rgb(0.416, 0.122, 0.749)

/** The size of every page that the platform adds, in points. */
export const ADDED_PAGE = { width: 612, height: 792 }
export const MARGIN = 56
const TEXT_WIDTH = ADDED_PAGE.width - 2 * MARGIN
const LABEL_WIDTH = 116
const LEADING = 1.5

/** Text that flows over as many added pages as it needs. */
export class Appendix {
  page: PDFPage
  readonly #document: PDFDocument
  readonly #faces: { sans: Typeface; bold: Typeface }
  readonly #title: string
  #heading = ''
  /** How far up the next line begins. */
  #top = 0

  /** Begins on a page of its own. */
  constructor(
    document: PDFDocument,
    faces: { sans: Typeface; bold: Typeface },
    title: string,
    subtitle: string,
  ) {
    this.#document = document
    this.#faces = faces
    this.#title = title
    this.page = this.#addPage()
    this.#write(title, { face: faces.bold, size: 20 })
    this.#write(subtitle, { size: 10.5, color: MUTED })
    this.#rule(ACCENT, 1.5)
  }

  paragraph(text: string) {
    this.#write(text, { size: 10.5 })
    this.#top -= 6
  }

  /** Stays together with the `rows` lines that follow it. */
  heading(text: string, rows = 2) {
    this.#heading = ''
    this.#makeRoom(40 + rows * 16)
    this.#top -= 8
    this.#write(text, { face: this.#faces.bold, size: 12 })
    this.#top -= 4
    this.#heading = text
  }

  /** Labels with their values, closed by a line. */
  facts(rows: readonly (readonly [label: string, value: string])[]) {
    for (const [label, value] of rows) {
      this.#makeRoom(9 * LEADING)
      this.page.drawText(label, {
        x: MARGIN,
        y: this.#top - 9,
        size: 9,
        font: this.#faces.sans.font,
        color: MUTED,
      })
      this.#write(value, { size: 9, indent: LABEL_WIDTH })
      this.#top -= 2
    }
    this.#rule(HAIRLINE, 0.5)
  }

  #write(text: string, { face = this.#faces.sans, size = 10, color = INK, indent = 0 }) {
    for (const line of face.wrap(text, size, TEXT_WIDTH - indent)) {
      this.#makeRoom(size * LEADING)
      face.draw(this.page, line, { x: MARGIN + indent, y: this.#top - size, size, color })
      this.#top -= size * LEADING
    }
  }

  #rule(color: typeof INK, thickness: number) {
    const y = this.#top - 6
    this.page.drawLine({ start: { x: MARGIN, y }, end: { x: MARGIN + TEXT_WIDTH, y }, thickness, color })
    this.#top -= 18
  }

  /**
   * Adds a page when there is too little room. It repeats the headings, because it could be taken
   * for a page of the contract.
   */
  #makeRoom(height: number) {
    if (this.#top - height >= MARGIN) return
    this.page = this.#addPage()
    const place = [this.#title, this.#heading, 'continued'].filter(Boolean).join(' · ')
    this.#write(place, { size: 9, color: MUTED })
    this.#rule(HAIRLINE, 0.5)
  }

  #addPage(): PDFPage {
    const page = this.#document.addPage([ADDED_PAGE.width, ADDED_PAGE.height])
    // A new page would inherit the turn and the crop that the upload gives to all of its pages.
    page.setRotation(degrees(0))
    page.setCropBox(0, 0, ADDED_PAGE.width, ADDED_PAGE.height)
    this.#top = ADDED_PAGE.height - MARGIN
    return page
  }
}
