import {
  decodePDFRawStream,
  PDFArray,
  type PDFDocument,
  PDFName,
  PDFNumber,
  type PDFPage,
  PDFRawStream,
  PDFRef,
} from './pdfLib'

const END = String.raw`(?=[\s\0()<>[\]/]|$)`
const OPERATORS = String.raw`[bBfW]\*?|BDC|BMC|BT|BX|cm?|CS|cs|d[01]?|Do|DP|EMC|ET|EX|F|gs?|G|h|i|j|J|k|K|l|m|M|MP|n|q|Q|re|ri|rg|RG|s|S|SC|sc|SCN|scn|sh|T[*cdDfjJLmrswz]|v|w|y|'|"|true|false|null`

/** What a page's drawing is made of; not comments and pictures between its words, which could hide some of these. */
const PART = new RegExp(
  String.raw`[\s\0]+|/[^\s\0()<>[\]{}/%]*|<<|>>|<[\da-fA-F\s]*>|[[\]]|\((?:[^()\\]|\\[^])*\)|(?:[-+]?(?:\d+\.?\d*|\.\d+)|${OPERATORS})${END}`,
  'y',
)

/** What would move, hide or take in all that follows, by its end. */
const BEGINNINGS = new Map([
  ['Q', 'q'],
  ['ET', 'BT'],
  [']', '['],
  ['>>', '<<'],
])

/** Whether a drawing surely ends in the place, the colours and the cut-out in which it began. */
export function endsAsItBegan(drawing: string): boolean {
  const open = new Map([...BEGINNINGS.values()].map((beginning) => [beginning, 0]))
  PART.lastIndex = 0
  while (PART.lastIndex < drawing.length) {
    const [part] = PART.exec(drawing) ?? []
    if (!part) return false
    const beginning = BEGINNINGS.get(part)
    const count = open.get(beginning ?? part)
    if (beginning && count === 0) return false
    if (count !== undefined) open.set(beginning ?? part, beginning ? count - 1 : count + 1)
  }
  return [...open.values()].every((count) => count === 0)
}

/** The drawings that make up a page, with what they say. */
function drawingsOf({ node, doc }: PDFPage) {
  const contents = node.Contents()
  const entries = contents instanceof PDFArray ? contents.asArray() : [node.get(PDFName.of('Contents'))]
  return entries.flatMap((entry) => {
    const stream = entry && doc.context.lookup(entry)
    if (!(stream instanceof PDFRawStream)) return []
    return [{ entry, text: Buffer.from(decodePDFRawStream(stream).decode()).toString('latin1') }]
  })
}

const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map((key) => PDFName.of(key))

/**
 * Puts all pages into one list. Some programs find a page by the numbers in a tree of lists: where these are wrong, they
 * show another page than the others.
 */
function listPages({ catalog, context }: PDFDocument, pages: readonly PDFPage[]) {
  const [list, ref] = [catalog.Pages(), catalog.get(PDFName.of('Pages'))]
  for (const { node } of pages) {
    for (const key of INHERITED) {
      const value = node.getInheritableAttribute(key)
      if (value) node.set(key, value)
    }
    if (ref instanceof PDFRef) node.setParent(ref)
  }
  for (const key of INHERITED) list.delete(key)
  list.set(PDFName.of('Kids'), context.obj(pages.map((page) => page.ref)))
  list.set(PDFName.of('Count'), PDFNumber.of(pages.length))
}

/**
 * Keeps what a page leaves open from moving or hiding what is drawn on it afterwards: its signers' entries must stand
 * where they have put them.
 */
export function closePages(document: PDFDocument) {
  const { context, catalog } = document
  const pages = document.getPages()
  listPages(document, pages)
  // Without it, a word may begin in one drawing and end in the next.
  const gap = context.register(context.stream('\n'))
  for (const page of pages) {
    const drawings = drawingsOf(page)
    const drawing = drawings.map(({ text }) => text).join('\n')
    if (endsAsItBegan(drawing)) {
      // In a list of its own: two pages can share one, and would share what is added to it.
      page.node.set(PDFName.of('Contents'), context.obj(drawings.flatMap(({ entry }) => [entry, gap])))
      continue
    }
    const { x, y, width, height } = page.getMediaBox()
    const form = context.flateStream(Buffer.from(drawing, 'latin1'), {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [x, y, x + width, y + height],
      Resources: page.node.Resources() ?? {},
    })
    page.node.set(PDFName.of('Resources'), context.obj({ XObject: { Page: context.register(form) } }))
    page.node.set(PDFName.of('Contents'), context.register(context.stream('/Page Do')))
    // What reads a page aloud would look for its parts where they no longer are.
    for (const name of ['StructTreeRoot', 'MarkInfo']) catalog.delete(PDFName.of(name))
  }
}
