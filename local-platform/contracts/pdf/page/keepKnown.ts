import { PDFArray, PDFDict, PDFName, type PDFObject } from '../pdfLib'

interface Part {
  /** Entries that stay as they are. */
  keeps?: string
  /** Entries that are parts in turn. */
  holds?: Record<string, string>
}

/** What a document has beside the drawings of its pages. An entry that isn't listed goes: it could run, hide or add something. */
const PARTS: Record<string, Part> = {
  page: {
    keeps: 'Type Parent MediaBox Rotate UserUnit Resources Contents StructParents',
    holds: { Annots: 'link' },
  },
  link: { keeps: 'Type Subtype Rect QuadPoints Dest StructParent', holds: { A: 'action' } },
  action: { keeps: 'Type S D URI' },
  catalog: {
    keeps: 'Type Version Pages PageLabels Lang Dests StructTreeRoot MarkInfo',
    holds: { Names: 'names', Outlines: 'bookmarks' },
  },
  names: { keeps: 'Dests' },
  bookmarks: { keeps: 'Type Count', holds: { First: 'bookmark', Last: 'bookmark' } },
  bookmark: {
    keeps: 'Title Parent Count Dest C F',
    holds: { First: 'bookmark', Last: 'bookmark', Next: 'bookmark', Prev: 'bookmark', A: 'action' },
  },
}

const isLink = (part: PDFObject | undefined) =>
  part instanceof PDFDict && part.lookup(PDFName.of('Subtype')) === PDFName.of('Link')

/** Removes all that isn't known from a part of a document, and from the parts within it. */
export function keepKnown(start: PDFDict, kind: string) {
  const seen = new Set<PDFDict>()
  const open: [PDFDict, string][] = [[start, kind]]
  for (const [dict, is] of open) {
    if (seen.has(dict)) continue
    seen.add(dict)
    const { keeps = '', holds = {} } = PARTS[is]!
    for (const key of dict.keys()) {
      const name = key.decodeText()
      const [inner, part] = [holds[name], dict.lookup(key)]
      if (inner && part instanceof PDFDict) open.push([part, inner])
      else if (inner === 'link' && part instanceof PDFArray) {
        const links = part.asArray().filter((_, index) => isLink(part.lookup(index)))
        dict.set(key, dict.context.obj(links))
        for (const link of links) open.push([dict.context.lookup(link, PDFDict), inner])
      } else if (!keeps.split(' ').includes(name)) dict.delete(key)
    }
    // Without this entry, some programs frame each link.
    if (is === 'link') dict.set(PDFName.of('Border'), dict.context.obj([0, 0, 0]))
  }
}
