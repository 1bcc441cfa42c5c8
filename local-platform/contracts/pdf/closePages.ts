import { decodePDFRawStream, PDFArray, type PDFDocument, PDFName, type PDFPage, PDFRawStream } from './pdfLib'

const END = String.raw`(?=[\s\0()<>[\]/]|$)`
const OPERATORS = String.raw`[bBfW]\*?|BDC|BMC|BT|BX|cm?|CS|cs|d[01]?|Do|DP|EMC|ET|EX|F|gs?|G|h|i|j|J|k|K|l|m|M|MP|n|q|Q|re|ri|rg|RG|s|S|SC|sc|SCN|scn|sh|T[*cdDfjJLmrswz]|v|w|y|'|"|true|false|null`

/** What a page's drawing is made of; not comments and pictures between its words, which could hide some of these. */
const PART = new RegExp(
  String.raw`[\s\0]+|/[^\s\0()<>[\]{}/%]*|<<|>>|<[\da-fA-F\s]*>|[[\]]|\((?:[^()\\]|\\[^])*\)|(?:[-+]?(?:\d+\.?\d*|\.\d+)|${OPERATORS})${END}`,
  'y',
)

/** Whether a drawing surely ends in the place, the colours and the cut-out in which it began. */
export function endsAsItBegan(drawing: string): boolean {
  let depth = 0
  PART.lastIndex = 0
  while (PART.lastIndex < drawing.length) {
    const [part] = PART.exec(drawing) ?? []
    if (!part) return false
    if (part === 'q') depth += 1
    if (part === 'Q') depth -= 1
    if (depth < 0) return false
  }
  return depth === 0
}

function drawingOf({ node, doc }: PDFPage): string {
  const contents = node.Contents()
  const streams =
    contents instanceof PDFArray ? contents.asArray().map((one) => doc.context.lookup(one)) : [contents]
  return streams
    .flatMap((stream) => (stream instanceof PDFRawStream ? decodePDFRawStream(stream).decode() : []))
    .map((bytes) => Buffer.from(bytes).toString('latin1'))
    .join('\n')
}

/**
 * Keeps what a page leaves open from moving or hiding what is drawn on it afterwards: its signers' entries must stand
 * where they have put them.
 */
export function closePages(document: PDFDocument) {
  const { context, catalog } = document
  for (const page of document.getPages()) {
    const drawing = drawingOf(page)
    if (endsAsItBegan(drawing)) continue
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
