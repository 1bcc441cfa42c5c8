/** The work on uploaded slides. Only `runApart` calls it: a file can be made to take any time or memory. */
import { readFile } from 'node:fs/promises'
import { readingFile } from '../../ground/apart/BadFile'
import { readDeck } from './readDeck'
import { writePdf } from './writePdf'

/** A presentation as a PDF, and what its speaker noted for each slide. */
export const deckToPdf = (name: string, path: string) =>
  readingFile(async () => {
    const slides = await readDeck(name, path)
    if (slides.length === 0) throw new Error('The presentation has no slides.')
    return { pdf: writePdf(slides), slideNotes: slides.map(({ notes }) => notes) }
  })

export async function countPdfPages(path: string): Promise<number> {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const { numPages } = await getDocument({ data: new Uint8Array(await readFile(path)) }).promise
  return numPages
}
