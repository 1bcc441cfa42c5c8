import { ENTRY_LEADING, ENTRY_SIZES } from '@/contracts/core/document/entrySizes'
import { HAIRLINE } from './Appendix'
import {
  BlendMode,
  drawObject,
  LineCapStyle,
  PDFArray,
  PDFContentStream,
  type PDFImage,
  PDFPage,
  popGraphicsState,
  pushGraphicsState,
  rgb,
  setGraphicsState,
} from './pdfLib'
import type { Typeface } from './Typeface'

/** The blue of all that signers enter, on the screen as well. It is light enough to read black words under it. */
const PEN = [60, 90, 160] as const
const INK = rgb(PEN[0] / 255, PEN[1] / 255, PEN[2] / 255)

/** A field on a page as it is seen, in points from the lower left corner. */
export interface Box {
  x: number
  y: number
  width: number
  height: number
}

const PADDING = 2
const LARGEST_SIGNATURE = 36
/** How far a script's letters reach beyond their line, as a share of their size. */
const SWASH = 0.2

/**
 * Draws an entry into its field as with a pen: it can't leave the field, and the print under it
 * stays readable. Others may have signed that print before.
 */
export function writeInField<Answer>(page: PDFPage, box: Box, write: (sheet: PDFPage) => Answer): Answer {
  const { doc, node } = page
  const { context } = doc
  const sheet = PDFPage.create(doc)
  const answer = write(sheet)
  const strokes = sheet.node.Contents()
  const drawing = strokes instanceof PDFArray ? strokes.lookup(0) : strokes
  if (!(drawing instanceof PDFContentStream)) return answer
  // As one group: otherwise, strokes that cross each other would grow black.
  const entry = context.flateStream(drawing.getUnencodedContents(), {
    Type: 'XObject',
    Subtype: 'Form',
    BBox: [box.x, box.y, box.x + box.width, box.y + box.height],
    Group: { S: 'Transparency', I: true, CS: 'DeviceRGB' },
    Resources: sheet.node.Resources() ?? {},
  })
  context.delete(sheet.ref)
  page.pushOperators(
    pushGraphicsState(),
    setGraphicsState(node.newExtGState('Pen', context.obj({ Type: 'ExtGState', BM: 'Multiply' }))),
    drawObject(node.newXObject('Entry', context.register(entry))),
    popGraphicsState(),
  )
  return answer
}

/** A drawing as the pen would have drawn it, on white: its black becomes the pen's blue. */
export function drawWithPen({ data }: { data: Buffer }) {
  for (let at = 0; at < data.length; at += 4) {
    const cover = (data[at + 3] ?? 0) / 255
    for (const [channel, least] of PEN.entries()) {
      const dark = cover * (255 - (data[at + channel] ?? 0))
      data[at + channel] = Math.round(255 - (dark * (255 - least)) / 255)
    }
    data[at + 3] = 255
  }
}

/** Writes a text as large as its field allows. Returns false when not even the smallest size holds all of it. */
export function drawText(page: PDFPage, box: Box, face: Typeface, text: string): boolean {
  const width = box.width - 2 * PADDING
  const layouts = ENTRY_SIZES.map((size) => ({ size, room: Math.floor(box.height / (size * ENTRY_LEADING)) }))
  const fitting = layouts.find(({ size, room }) => face.wrap(text, size, width).length <= room)
  const { size, room } = fitting ?? layouts.at(-1) ?? { size: 0, room: 0 }
  const lines = face.wrap(text, size, width, Math.max(1, room))
  const top = box.y + (box.height + lines.length * size * ENTRY_LEADING) / 2
  for (const [index, line] of lines.entries()) {
    const y = top - size * (0.95 + index * ENTRY_LEADING)
    face.draw(page, line, { x: box.x + PADDING, y, size, color: INK })
  }
  return fitting !== undefined
}

/** A typed signature: on one line, from the left, shrunk to fit. `fill` is how much of the height its letters take. */
export function drawTypedMark(page: PDFPage, box: Box, face: Typeface, text: string, fill: number) {
  const line = face.lineOf(text)
  const size = Math.min(LARGEST_SIGNATURE, box.height * fill, box.width / (face.widthOf(line, 1) + 2 * SWASH))
  const y = box.y + box.height / 2 - size * 0.28
  face.draw(page, line, { x: box.x + size * SWASH, y, size, color: INK })
}

/** Frames a party's entry, so that it can be told from the terms around it. */
export function drawFrame(page: PDFPage, box: Box) {
  page.drawRectangle({ ...box, borderColor: HAIRLINE, borderWidth: 0.75, blendMode: BlendMode.Multiply })
}

/** A drawn signature: as large as fits, in the middle of its field. */
export function drawSignature(page: PDFPage, box: Box, picture: PDFImage) {
  const { width, height } = picture.scaleToFit(box.width, box.height)
  page.drawImage(picture, {
    x: box.x + (box.width - width) / 2,
    y: box.y + (box.height - height) / 2,
    width,
    height,
  })
}

export function drawCheckbox(page: PDFPage, box: Box, isChecked: boolean) {
  const side = Math.min(box.width, box.height) * 0.7
  const at = (right: number, up: number) => ({
    x: box.x + (box.width - side) / 2 + right * side,
    y: box.y + (box.height - side) / 2 + up * side,
  })
  page.drawRectangle({ ...at(0, 0), width: side, height: side, borderColor: INK, borderWidth: side / 20 })
  if (!isChecked) return
  const tick = [
    [0.22, -0.5],
    [0.42, -0.28],
    [0.8, -0.75],
  ].map((point) => point.map((share) => share * side).join())
  page.drawSvgPath(`M${tick.join('L')}`, {
    ...at(0, 0),
    borderColor: INK,
    borderWidth: side / 9,
    borderLineCap: LineCapStyle.Round,
  })
}
