import { readFile } from 'node:fs/promises'
import type { FileStore, StoredFile } from '../files/fileStore'

/** What a host's editor asks about a file of slides: how many pages, and what the speaker noted for each. */
export async function describePdf(store: FileStore, file: StoredFile) {
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const data = new Uint8Array(await readFile(store.pathOf(file)))
  const loading = getDocument({ data, verbosity: VerbosityLevel.ERRORS })
  try {
    const { numPages } = await loading.promise
    const notes = file.slideNotes ?? []
    return {
      page_count: numPages,
      slides: Array.from({ length: numPages }, (_, index) => ({
        slide_number: index + 1,
        notes: notes[index] ?? '',
      })),
      notes_status: notes.some(Boolean) ? 'found' : 'none',
    }
  } finally {
    await loading.destroy()
  }
}
