import { deflateSync } from 'node:zlib'
import {
  decodePDFRawStream,
  PDFArray,
  PDFContentStream,
  PDFDict,
  type PDFDocument,
  PDFInvalidObject,
  PDFName,
  PDFNumber,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
  PDFRef,
  PDFStream,
} from '../pdfLib'
import { type IsHidden, readLayers } from './layers'
import { RULES } from './pageParts'
import { settleColours } from './settleColours'
import { settleDrawing } from './settleDrawing'
import { isStencil, settlePicture } from './settlePicture'

const [RESOURCES, CHAR_PROCS] = [PDFName.of('Resources'), PDFName.of('CharProcs')]

/** Parts that are drawn by steps of their own. */
const DRAWN = new Set(['form', 'glyph', 'pattern'])

const isListOf = (value: unknown, count: number) =>
  value instanceof PDFArray &&
  value.size() === count &&
  value.asArray().every((_, index) => value.lookup(index) instanceof PDFNumber)

const isShare = (value: unknown) =>
  value instanceof PDFNumber && value.asNumber() >= 0 && value.asNumber() <= 1

/** What is filled with a faulty tile is full in one program and empty in the next. */
function needSoundTile(tile: PDFDict) {
  const [box, ...steps] = ['BBox', 'XStep', 'YStep'].map((key) => tile.lookup(PDFName.of(key)))
  const sides = isListOf(box, 4) ? (box as PDFArray).asRectangle() : { width: 0, height: 0 }
  const lengths = steps.map((step) => (step instanceof PDFNumber ? step.asNumber() : 0))
  if ([sides.width, sides.height, ...lengths].includes(0)) throw new Error('A tile has no size.')
}

/** Where these are wrong, some programs draw without them, and others nothing. */
const CHECKS = new Map<string, (value: unknown) => boolean>([
  ['BBox', (value) => isListOf(value, 4)],
  ['Matrix', (value) => isListOf(value, 6)],
  ['CA', isShare],
  ['ca', isShare],
])

/** Programs differ about how often they draw what is drawn within itself. */
function needNoCircle(drawn: ReadonlyMap<unknown, ReadonlySet<unknown>>) {
  const isOpen = new Map<unknown, boolean>()
  function enter(part: unknown) {
    if (isOpen.get(part)) throw new Error('A drawing contains itself.')
    if (isOpen.has(part)) return
    isOpen.set(part, true)
    drawn.get(part)?.forEach(enter)
    isOpen.set(part, false)
  }
  for (const part of drawn.keys()) enter(part)
}

interface Drawing {
  ref: PDFRef
  stream: PDFStream
  isGlyph: boolean
}

export function readStream(stream: PDFStream): Uint8Array {
  if (stream instanceof PDFRawStream) return decodePDFRawStream(stream).decode()
  if (stream instanceof PDFContentStream) return stream.getUnencodedContents()
  throw new Error('A drawing is kept in an unknown way.')
}

/** Goes through the parts of pages, removes what isn't known, and writes each drawing within them anew. */
export class PartSettler {
  /** All that were found. */
  readonly fonts = new Set<PDFDict>()
  readonly #document: PDFDocument
  readonly #known = new Map<string, Set<unknown>>()
  readonly #isHidden: IsHidden
  /** Written anew at the end, when their lists are settled. */
  readonly #drawings: Drawing[] = []

  constructor(document: PDFDocument) {
    this.#document = document
    this.#isHidden = readLayers(document)
  }

  settle(pages: readonly PDFPage[]) {
    this.#settleDict(this.#document.catalog, 'catalog')
    for (const { node } of pages) {
      this.#settleDict(node, 'page')
      const notes = node.Annots()
      for (const note of notes?.asArray() ?? [])
        if (!this.#settlePart(note, 'note')) notes?.remove(notes.asArray().indexOf(note))
    }
    const drawn = new Map<unknown, Set<unknown>>()
    for (const { ref, stream, isGlyph } of this.#drawings) {
      const { dict } = stream
      const within = new Set<unknown>()
      drawn.set(ref, within)
      const text = this.write(readStream(stream), dict.lookup(RESOURCES), isGlyph, (part) => within.add(part))
      dict.set(PDFName.of('Filter'), PDFName.of('FlateDecode'))
      dict.delete(PDFName.of('DecodeParms'))
      dict.context.assign(ref, PDFRawStream.of(dict, deflateSync(text)))
    }
    needNoCircle(drawn)
  }

  write(
    drawing: Uint8Array,
    resources: unknown,
    isGlyph = false,
    noteDrawn: (part: unknown) => void = () => {},
  ) {
    const { context } = this.#document
    const lists = resources instanceof PDFDict ? resources : undefined
    return Buffer.from(
      settleDrawing(drawing, { context, resources: lists, isHidden: this.#isHidden, isGlyph, noteDrawn }),
      'latin1',
    )
  }

  /** Whether the part can stay. `around` are the lists of names of the drawing that it belongs to. */
  #settlePart(entry: PDFObject, kind: string, around?: PDFRef): boolean {
    const part = this.#document.context.lookup(entry)
    if (part === undefined || part instanceof PDFInvalidObject) return false
    if (kind === 'colours') return settleColours(part)
    if (kind === 'name' || (kind === 'softMask' && part instanceof PDFName)) return part instanceof PDFName
    if (kind === 'mask' && part instanceof PDFArray) return true
    const dict = part instanceof PDFStream ? part.dict : part
    if (!(dict instanceof PDFDict)) return false
    const exact = this.#specify(kind, dict, part)
    if (!exact || this.#isHidden(dict.get(PDFName.of('OC')))) return false
    // Programs differ about whether any other picture covers parts of the one that names it.
    if (kind === 'mask' && !isStencil(dict)) return false
    if (DRAWN.has(exact) && part instanceof PDFStream) {
      if (!(entry instanceof PDFRef)) return false
      if (!this.#isKnown(part, 'drawing'))
        this.#drawings.push({ ref: entry, stream: part, isGlyph: exact === 'glyph' })
    }
    if (exact === 'font') this.fonts.add(dict)
    if (exact === 'pattern' && part instanceof PDFStream) needSoundTile(dict)
    this.#settleDict(dict, exact, around)
    if (exact === 'image' && part instanceof PDFRawStream && !this.#isKnown(part, `picture as ${kind}`))
      settlePicture(part, kind === 'image' ? 'softMask' : 'picture')
    // Only a mask by brightness has a ground; some programs give one to the others, too.
    if (exact === 'softMask' && dict.lookup(PDFName.of('S')) !== PDFName.of('Luminosity'))
      dict.delete(PDFName.of('BC'))
    return true
  }

  #specify(kind: string, dict: PDFDict, part: PDFObject): string | null {
    if (kind === 'mask') return 'image'
    // A box to tick has a look for each of its states.
    if (kind === 'look') return part instanceof PDFStream ? 'form' : 'looksByState'
    if (kind !== 'object') return kind
    const subtype = dict.lookup(PDFName.of('Subtype'))
    if (subtype === PDFName.of('Image')) return 'image'
    return subtype === PDFName.of('Form') ? 'form' : null
  }

  #isKnown(part: unknown, kind: string): boolean {
    const known = this.#known.get(kind) ?? new Set()
    this.#known.set(kind, known)
    if (known.has(part)) return true
    known.add(part)
    return false
  }

  /** Where a drawing has no lists of its own, programs would look into different ones. */
  #giveLists(dict: PDFDict, around: PDFRef | undefined): PDFRef | undefined {
    const own = dict.get(RESOURCES)
    if (own instanceof PDFRef) return own
    const lists = own instanceof PDFDict ? dict.context.register(own) : around
    if (lists) dict.set(RESOURCES, lists)
    return lists
  }

  #settleDict(dict: PDFDict, kind: string, around?: PDFRef) {
    if (this.#isKnown(dict, kind)) return
    const rule = RULES.get(kind)
    const lists =
      kind === 'page' || DRAWN.has(kind) || dict.has(CHAR_PROCS) ? this.#giveLists(dict, around) : around
    for (const [key, value] of dict.entries()) {
      const name = key.decodeText()
      const inner = rule?.partAt(name)
      const isSound = inner
        ? this.#settlePart(value, inner, lists)
        : rule?.keeps.has(name) && CHECKS.get(name)?.(dict.lookup(key)) !== false
      if (!isSound) dict.delete(key)
    }
  }
}
