import { closePages } from './closePages'
import { eachPart } from './eachPart'
import {
  AnnotationFlags,
  PDFArray,
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNull,
  PDFNumber,
  type PDFPage,
  PDFRef,
  PDFStream,
} from './pdfLib'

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

/** Which layers are shown stays as it is: nobody can turn one on under the signatures. */
function fixLayers(layers: unknown) {
  if (!(layers instanceof PDFDict)) return
  removeFrom(layers, 'Configs')
  const config = layers.lookup(PDFName.of('D'))
  // When somebody prints, zooms or exports, and in the list from which they are chosen.
  removeFrom(config, 'AS', 'Order', 'RBGroups')
  const all = layers.get(PDFName.of('OCGs'))
  if (config instanceof PDFDict && all) config.set(PDFName.of('Locked'), all)
}

const PLAIN_COLOURS = new Map([
  [1, 'DeviceGray'],
  [3, 'DeviceRGB'],
  [4, 'DeviceCMYK'],
])

function plainColoursOf(family: unknown, rule: unknown) {
  if (family === PDFName.of('CalGray')) return 'DeviceGray'
  if (family === PDFName.of('CalRGB')) return 'DeviceRGB'
  const count =
    family === PDFName.of('ICCBased') && rule instanceof PDFStream && rule.dict.lookup(PDFName.of('N'))
  return count instanceof PDFNumber ? PLAIN_COLOURS.get(count.asNumber()) : undefined
}

/** By a profile or rule of its own, a colour can be black in one program and white in the next. */
function fixColours(space: PDFArray) {
  if (space.size() < 2) return
  const [family, rule] = [space.get(0), space.lookup(1)]
  const plain = plainColoursOf(family, rule)
  if (plain) {
    space.remove(1)
    space.set(0, PDFName.of(plain))
  }
  // Some programs leave out whatever has an ink of this name.
  if (family === PDFName.of('Separation') && rule === PDFName.of('None')) space.set(1, PDFName.of('Ink'))
}

/**
 * Rules for printing presses, and other pictures for them: some programs heed them, and others don't. Fonts and pictures
 * can have the same names. A mask's "TR" is no such rule: by it, what a browser prints lets words through.
 */
function removePressRules(part: PDFDict) {
  const [states, colours] = ['ExtGState', 'ColorSpace'].map((key) => part.lookup(PDFName.of(key)))
  if (states instanceof PDFDict)
    for (const name of states.keys()) removeFrom(states.lookup(name), 'OP', 'op', 'OPM', 'TR', 'TR2')
  removeFrom(colours, 'DefaultGray', 'DefaultRGB', 'DefaultCMYK')
  if (part.lookup(PDFName.of('Subtype')) === PDFName.of('Image')) removeFrom(part, 'Alternates')
}

/** A reference to nothing would later lead to what is written for the signers, and could show their signatures elsewhere. */
function dropLooseEnds(part: PDFDict | PDFArray, { context }: PDFDocument) {
  const isLoose = (one: unknown) => one instanceof PDFRef && context.lookup(one) === undefined
  if (part instanceof PDFDict) {
    for (const [key, value] of part.entries()) if (isLoose(value)) part.delete(key)
  } else for (const [index, one] of part.asArray().entries()) if (isLoose(one)) part.set(index, PDFNull)
}

/**
 * Makes a document show in every program, and on paper, what its signers have read. Its scripts, and layers and notes
 * that appear only at times, could put other terms above the same signatures.
 */
export function fixLook(document: PDFDocument) {
  const { catalog } = document
  closePages(document)
  // Of a collection of files, some programs open another one than this.
  removeFrom(catalog, 'OpenAction', 'AA', 'Collection', 'AF')
  removeFrom(catalog.lookup(PDFName.of('Names')), 'JavaScript', 'EmbeddedFiles')
  fixLayers(catalog.lookup(PDFName.of('OCProperties')))
  eachPart(document, (part) => {
    dropLooseEnds(part, document)
    if (part instanceof PDFArray) fixColours(part)
    else removePressRules(part)
  })
  for (const page of document.getPages()) {
    removeFrom(page.node, 'AA')
    // What is drawn later would hide what lies under it, also a picture that lets it through.
    removeFrom(page.node.lookup(PDFName.of('Group')), 'K')
    fixNotes(page)
  }
}
