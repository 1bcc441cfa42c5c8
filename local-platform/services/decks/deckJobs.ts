/**
 * The work on uploaded slides. Call it only through `runApart`, because a malicious file can need
 * any amount of time or memory.
 */
import { readFile } from 'node:fs/promises'
import { readingFile } from '../../ground/apart/BadFile'
import { readDeck } from './readDeck'
import { writePdf } from './writePdf'

/** The limit for the notes of all slides together, in characters. They are read each time the file is. */
const MAX_NOTES = 500_000

/** A presentation as a PDF, and what its speaker noted for each slide. */
export const deckToPdf = (name: string, path: string) =>
  readingFile(async () => {
    const slides = await readDeck(name, path)
    if (slides.length === 0) throw new Error('The presentation has no slides.')
    const slideNotes = slides.map(({ notes }) => notes)
    if (slideNotes.reduce((sum, { length }) => sum + length, 0) > MAX_NOTES)
      throw new Error('The presentation has too many notes.')
    return { pdf: writePdf(slides), slideNotes }
  })

export async function countPdfPages(path: string): Promise<number> {
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const { numPages } = await getDocument({ data: new Uint8Array(await readFile(path)) }).promise
  return numPages
}
