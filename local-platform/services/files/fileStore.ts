import { randomBytes } from 'node:crypto'
import { createWriteStream, mkdirSync, rmSync } from 'node:fs'
import { rm, stat, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { type Records, type RecordsOf, type Stored, recordKind } from '../../ground/storage/records'

export interface StoredFile {
  /** Name on disk and in the address: chance, so that nobody guesses it, and the ending of the first name. */
  key: string
  /** As the uploader called it. */
  name: string
  size: number
  /** What the speaker wanted to say to each page, when it was made from a presentation. */
  slideNotes?: readonly string[]
  /** It has no open address: only a route that checks who asks may send it. */
  isGuarded?: boolean
}

export const FILES = recordKind<StoredFile>('file', ['key'])

/** Files of users, in one folder. Whoever knows the address of one can read it, unless it is guarded. */
export class FileStore {
  readonly folder: string
  readonly #records: RecordsOf<StoredFile>
  readonly #origin: () => string

  constructor({
    dataFolder,
    records,
    origin,
  }: {
    dataFolder: string
    records: Records
    origin: () => string
  }) {
    this.folder = join(dataFolder, 'files')
    mkdirSync(this.folder, { recursive: true })
    this.#records = records.of(FILES)
    this.#origin = origin
  }

  /** Keeps a whole file or nothing of it. */
  async save(
    name: string,
    content: Readable | Buffer | string,
    ownerId: string | null,
    more: Pick<StoredFile, 'slideNotes' | 'isGuarded'> = {},
  ): Promise<Stored<StoredFile>> {
    const key = randomBytes(16).toString('hex') + safeEnding(name)
    const path = this.pathOf({ key })
    try {
      if (typeof content === 'string' || Buffer.isBuffer(content)) await writeFile(path, content)
      else await pipeline(content, createWriteStream(path))
      return this.#records.create({ ...more, key, name, size: (await stat(path)).size, ownerId })
    } catch (error) {
      await rm(path, { force: true })
      throw error
    }
  }

  find = (key: string) => this.#records.find({ key })

  /** The file behind an address that `urlOf` gave. */
  findByUrl(address: string) {
    const start = this.urlOf({ key: '' })
    return address.startsWith(start) ? this.find(address.slice(start.length)) : null
  }

  pathOf = ({ key }: Pick<StoredFile, 'key'>) => join(this.folder, key)

  /** Absolute, for pages of the desktop shell live at another address. */
  urlOf = ({ key }: Pick<StoredFile, 'key'>) => `${this.#origin()}/api/files/${key}`

  /** The record goes last, so that a file which the disk refuses to delete can be tried again. */
  remove(file: Stored<StoredFile>) {
    rmSync(this.pathOf(file), { force: true })
    this.#records.remove(file.id)
  }

  removeAll() {
    for (const file of this.#records.list()) this.remove(file)
  }

  removeOwnedBy(ownerId: string) {
    for (const file of this.#records.list({ ownerId })) this.remove(file)
  }
}

const safeEnding = (name: string) => /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? ''
