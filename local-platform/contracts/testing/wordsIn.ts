/*
 * Downloads a PDF, reads its pages side by side with pdf.js, and joins their text into one string.
 */
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'

/** All that can be read in a PDF, at its address. */
export async function wordsIn(url: string): Promise<string> {
  const data = new Uint8Array(await (await fetch(url)).arrayBuffer())
  const shown = await getDocument({ data, verbosity: 0 }).promise
  const pages = Array.from({ length: shown.numPages }, async (_, index) => {
    const { items } = await (await shown.getPage(index + 1)).getTextContent()
    return items.map((item) => ('str' in item ? item.str : '')).join(' ')
  })
  // `Promise.all` keeps page order, whichever page is read first; destroying the document must
  // wait for it.
  const words = (await Promise.all(pages)).join(' ')
  await shown.destroy()
  return words
}
