import { extname, parse } from 'node:path'
import { BadFile } from '../../ground/apart/BadFile'
import { runApart } from '../../ground/apart/runApart'
import { badRequest } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { FileStore, StoredFile } from '../files/fileStore'
import type { countPdfPages, deckToPdf } from './deckJobs'

const module = new URL('deckJobs.ts', import.meta.url)
/** A PDF can claim any number of pages. */
const MAX_PAGES = 10_000

export const isDeck = (name: string) => ['.pptx', '.ppt', '.key'].includes(extname(name).toLowerCase())

/** Creates a PDF to replace an uploaded presentation: the text of each slide on a plain page. */
export async function convertDeck(store: FileStore, deck: Stored<StoredFile>): Promise<Stored<StoredFile>> {
  try {
    const converting = runApart<typeof deckToPdf>(
      { module, name: 'deckToPdf', account: deck.ownerId },
      deck.name,
      store.pathOf(deck),
    )
    const { pdf, slideNotes } = await converting.catch((error: unknown) => {
      if (!(error instanceof BadFile)) throw error
      throw badRequest('This presentation cannot be read. Save it as a PDF and upload that.')
    })
    return await store.save(`${parse(deck.name).name}.pdf`, pdf, deck.ownerId, { slideNotes })
  } finally {
    store.remove(deck)
  }
}

/**
 * The number of pages of a slide deck, and the speaker's notes for each. A host's editor requests
 * this.
 */
export async function describePdf(store: FileStore, file: Stored<StoredFile>, askerId: string) {
  const pages = await runApart<typeof countPdfPages>(
    { module, name: 'countPdfPages', account: askerId },
    store.pathOf(file),
  )
  if (pages > MAX_PAGES) throw new Error('The file has too many pages.')
  // Every guest learns the address of a deck on stage; its notes are for the account that uploaded it.
  const notes = (file.ownerId === askerId && file.slideNotes) || []
  return {
    page_count: pages,
    slides: Array.from({ length: pages }, (_, index) => ({
      slide_number: index + 1,
      notes: notes[index] ?? '',
    })),
    notes_status: notes.some(Boolean) ? 'found' : 'none',
  }
}
