import { AnnotationFlags, PDFDict, type PDFDocument, PDFName, PDFNumber, type PDFPage } from './pdfLib'

const UNSEEN = AnnotationFlags.Hidden | AnnotationFlags.NoView

function removeFrom(dict: unknown, ...keys: string[]) {
  if (dict instanceof PDFDict) for (const key of keys) dict.delete(PDFName.of(key))
}

/** Notes that no screen shows go; the others are printed as well. */
function fixNotes({ node, doc }: PDFPage) {
  const notes = node.Annots()
  for (const entry of notes?.asArray() ?? []) {
    const note = doc.context.lookup(entry)
    if (!(note instanceof PDFDict)) continue
    // Some programs show a note's rich text in place of the plain one.
    removeFrom(note, 'AA', 'RC', 'DS')
    const held = note.lookup(PDFName.of('F'))
    const flags = held instanceof PDFNumber ? held.asNumber() : 0
    if (flags & UNSEEN || note.lookup(PDFName.of('Subtype')) === PDFName.of('Popup'))
      notes?.remove(notes.asArray().indexOf(entry))
    else
      note.set(PDFName.of('F'), PDFNumber.of((flags | AnnotationFlags.Print) & ~AnnotationFlags.ToggleNoView))
  }
}

/**
 * Makes a document show in every program, and on paper, what its signers have read. Its scripts, and layers and notes
 * that appear only at times, could put other terms above the same signatures.
 */
export function fixLook(document: PDFDocument) {
  const { catalog } = document
  removeFrom(catalog, 'OpenAction', 'AA')
  removeFrom(catalog.lookup(PDFName.of('Names')), 'JavaScript')
  const layers = catalog.lookup(PDFName.of('OCProperties'))
  // Which layers are shown when somebody prints, zooms or exports.
  if (layers instanceof PDFDict) removeFrom(layers.lookup(PDFName.of('D')), 'AS')
  for (const page of document.getPages()) {
    removeFrom(page.node, 'AA')
    fixNotes(page)
  }
}
