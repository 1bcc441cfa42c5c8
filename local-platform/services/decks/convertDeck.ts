import { parse } from 'node:path'
import type { FileStore, StoredFile } from '../files/fileStore'
import { badRequest } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { readDeck } from './readDeck'
import { writePdf } from './writePdf'

/** Puts a PDF in the place of an uploaded presentation: its texts on plain pages, one for each slide. */
export async function convertDeck(store: FileStore, deck: Stored<StoredFile>): Promise<Stored<StoredFile>> {
  try {
    const slides = await readDeck(deck.name, store.pathOf(deck))
    if (slides.length === 0) {
      throw badRequest('This presentation cannot be read. Save it as a PDF and upload that.')
    }
    const name = `${parse(deck.name).name}.pdf`
    const slideNotes = slides.map(({ notes }) => notes)
    return await store.save(name, writePdf(slides), deck.ownerId, { slideNotes })
  } finally {
    store.remove(deck)
  }
}
