import type { FileHandle } from 'node:fs/promises'
import { inflateRawSync } from 'node:zlib'

const END_MARK = 0x06054b50
const ENTRY_MARK = 0x02014b50
/** The end record has a comment of at most 64 kB behind it. */
const LONGEST_END = 22 + 0xffff
/** A text of a deck is never this long; a file made to fill the memory is. */
const LARGEST_ENTRY = 32 * 2 ** 20

interface Entry {
  method: number
  size: number
  at: number
}

export interface Zip {
  names: readonly string[]
  /** The text of an entry; empty when there is none of that name. */
  read: (name: string) => Promise<string>
}

/** Opens a zip archive for reading single entries, so that a deck full of videos costs no more than its texts. */
export async function openZip(file: FileHandle): Promise<Zip | null> {
  const { size } = await file.stat()
  const readAt = async (at: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at)
    return buffer.subarray(0, bytesRead)
  }
  const tailAt = Math.max(0, size - LONGEST_END)
  const tail = await readAt(tailAt, size - tailAt)
  const endAt = tail.lastIndexOf(littleEndian(END_MARK))
  if (endAt < 0 || endAt + 22 > tail.length) return null
  const entries = readDirectory(await readAt(tail.readUInt32LE(endAt + 16), tail.readUInt32LE(endAt + 12)))

  return {
    names: [...entries.keys()],
    async read(name) {
      const entry = entries.get(name)
      if (!entry || entry.size > LARGEST_ENTRY) return ''
      const head = await readAt(entry.at, 30)
      const content = await readAt(entry.at + 30 + head.readUInt16LE(26) + head.readUInt16LE(28), entry.size)
      const plain = entry.method === 0 ? content : inflateRawSync(content, { maxOutputLength: LARGEST_ENTRY })
      return plain.toString('utf8')
    },
  }
}

function readDirectory(directory: Buffer): Map<string, Entry> {
  const entries = new Map<string, Entry>()
  for (let at = 0; at + 46 <= directory.length && directory.readUInt32LE(at) === ENTRY_MARK;) {
    const nameEnd = at + 46 + directory.readUInt16LE(at + 28)
    entries.set(directory.toString('utf8', at + 46, nameEnd), {
      method: directory.readUInt16LE(at + 10),
      size: directory.readUInt32LE(at + 20),
      at: directory.readUInt32LE(at + 42),
    })
    at = nameEnd + directory.readUInt16LE(at + 30) + directory.readUInt16LE(at + 32)
  }
  return entries
}

function littleEndian(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}
