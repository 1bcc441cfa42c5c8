import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { type Entry, open, type Options, type ZipFile } from 'yauzl'

const MAX_ENTRIES = 20_000
/**
 * The limit for all texts together. Real decks stay below it, but some files are made to fill the
 * memory.
 */
const MAX_TEXT_BYTES = 64 * 2 ** 20

export interface Zip {
  names: readonly string[]
  /** The text of an entry; empty when there is none of that name. */
  read: (name: string) => Promise<string>
}

/** Lets `work` read single entries of a zip archive, so that a deck full of videos costs no more than its texts. */
export async function readZip<Result>(path: string, work: (zip: Zip) => Promise<Result>): Promise<Result> {
  const archive = await promisify<string, Options, ZipFile>(open)(path, {
    autoClose: false,
    lazyEntries: true,
  })
  try {
    const entries = await listEntries(archive)
    const openEntry = promisify(archive.openReadStream.bind(archive))
    let bytesLeft = MAX_TEXT_BYTES
    const read = async (name: string) => {
      const entry = entries.get(name)
      if (!entry) return ''
      // The library breaks off an entry that is longer than it says.
      bytesLeft -= entry.uncompressedSize
      if (bytesLeft < 0) throw new Error('The archive holds too much text.')
      return text(await openEntry(entry))
    }
    return await work({ names: [...entries.keys()], read })
  } finally {
    archive.close()
  }
}

function listEntries(archive: ZipFile): Promise<Map<string, Entry>> {
  if (archive.entryCount > MAX_ENTRIES) throw new Error('The archive holds too many files.')
  const entries = new Map<string, Entry>()
  return new Promise((resolve, reject) => {
    archive.on('entry', (entry: Entry) => {
      entries.set(entry.fileName, entry)
      archive.readEntry()
    })
    archive.on('end', () => resolve(entries))
    archive.on('error', reject)
    archive.readEntry()
  })
}
