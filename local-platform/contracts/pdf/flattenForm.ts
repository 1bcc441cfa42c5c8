import type { Matrix } from './measurePdf'
import {
  AnnotationFlags,
  concatTransformationMatrix,
  drawObject,
  PDFArray,
  PDFBool,
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNumber,
  type PDFPage,
  PDFStream,
  popGraphicsState,
  pushGraphicsState,
} from './pdfLib'
import { Typeface } from './Typeface'

const UNSEEN = AnnotationFlags.Hidden | AnnotationFlags.NoView

const entryOf = (dict: PDFDict, key: string) => dict.lookup(PDFName.of(key))

function numbersOf(dict: PDFDict, key: string): number[] {
  const list = entryOf(dict, key)
  if (!(list instanceof PDFArray)) return []
  return list.asArray().map((_, index) => list.lookup(index, PDFNumber).asNumber())
}

/** The upright box around a rectangle, after a matrix has moved it. */
function boundsOf(
  [x1 = 0, y1 = 0, x2 = 0, y2 = 0]: number[],
  [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]: number[],
) {
  const xs = [x1, x2].flatMap((x) => [y1, y2].map((y) => a * x + c * y + e))
  const ys = [x1, x2].flatMap((x) => [y1, y2].map((y) => b * x + d * y + f))
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

/** The drawing that a reader shows for a blank; a checkbox has one for each of its states. */
function shownDrawingOf(blank: PDFDict) {
  const [flags, drawings, state] = ['F', 'AP', 'AS'].map((key) => entryOf(blank, key))
  if (flags instanceof PDFNumber && flags.asNumber() & UNSEEN) return null
  const normal = drawings instanceof PDFDict ? entryOf(drawings, 'N') : null
  const shown = normal instanceof PDFDict && state instanceof PDFName ? normal.lookup(state) : normal
  return shown instanceof PDFStream ? shown : null
}

/** Draws a blank into its page, if it can. Like a reader, it fits the drawing into the blank's box, however it is turned. */
function printBlank(page: PDFPage, blank: PDFDict): boolean {
  const drawing = shownDrawingOf(blank)
  if (!drawing) return false
  const from = boundsOf(numbersOf(drawing.dict, 'BBox'), numbersOf(drawing.dict, 'Matrix'))
  const to = boundsOf(numbersOf(blank, 'Rect'), [])
  const [across, up] = [to.width / from.width, to.height / from.height]
  const fit: Matrix = [across, 0, 0, up, to.x - from.x * across, to.y - from.y * up]
  if (!fit.every(Number.isFinite)) return false
  const { context } = page.doc
  drawing.dict.set(PDFName.of('Subtype'), PDFName.of('Form'))
  // Some programs draw a group by itself: a highlight would then cover the words that it lies on.
  drawing.dict.delete(PDFName.of('Group'))
  const name = page.node.newXObject('Blank', context.getObjectRef(drawing) ?? context.register(drawing))
  page.pushOperators(
    pushGraphicsState(),
    concatTransformationMatrix(...fit),
    drawObject(name),
    popGraphicsState(),
  )
  return true
}

/** What is damaged stays as it is. */
function attempt<Answer>(draw: () => Answer): Answer | null {
  try {
    return draw()
  } catch (error) {
    console.error('A part of a form is damaged:', String(error))
    return null
  }
}

/** Draws a form's entries if the program that filled it in has left that to the viewer. */
export async function drawEntries(document: PDFDocument) {
  const form = document.catalog.getAcroForm() && document.getForm()
  if (!form || entryOf(form.acroForm.dict, 'NeedAppearances') !== PDFBool.True) return
  const { font } = await Typeface.embed(document, 'sans')
  for (const field of form.getFields()) {
    const value = field.acroField.V()
    const hasText = value !== undefined && !(value instanceof PDFName || value instanceof PDFDict)
    if (hasText) attempt(() => field.defaultUpdateAppearances(font))
  }
  await document.flush()
}

/**
 * Draws a form's blanks and notes into their pages, so that their words are found there. One
 * without a drawing of its own is left to the program that draws the page.
 */
export function flattenNotes(document: PDFDocument) {
  for (const page of document.getPages()) {
    const notes = page.node.Annots()
    for (const entry of notes?.asArray().slice() ?? []) {
      const note = document.context.lookup(entry)
      if (note instanceof PDFDict && attempt(() => printBlank(page, note)))
        notes?.remove(notes.asArray().indexOf(entry))
    }
  }
}
