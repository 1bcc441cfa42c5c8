import { randomBytes } from 'node:crypto'
import { createReadStream, rmSync, statfsSync } from 'node:fs'
import { open, stat, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import { makeOwnFolder } from '../../ground/storage/makeOwnFolder'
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
  /** The room for whose chat it was uploaded. */
  chatRoomId?: string
  /** Whoever uploaded it there. */
  chatAuthor?: string
  /** Of a picture there: how many dots pages have to show. */
  dots?: number
  /** Of a PDF that is to be signed: the file that people read and sign in its place. Such a file names itself. */
  shownKey?: string
  /** Which version of the preparation has written that file. */
  shownBy?: number
  /** Of such a file: the upload that it was made from, and is made from again when the preparation changes. */
  uploadKey?: string
  /** Somebody has signed it: it stays as long as the account, whatever it was uploaded for. */
  isSigned?: boolean
  /** It went out with a mail: who got that keeps it, whatever becomes of the account. */
  isMailed?: boolean
  /** It is still being written. */
  isComing?: true
  /** What referred to it is deleted, and it goes next. */
  isGoing?: true
}

/** Written to the disk itself before it counts as saved: a power cut takes nothing back. */
const LASTING = { flush: true }

/** Anybody with an account could fill the disk: this much stays for signatures, orders, live rooms and recordings that run. */
const KEPT_FREE_BYTES = 2 ** 30
/** Of that, recordings leave the rest of what runs so much. */
const KEPT_FROM_RECORDINGS = 2 ** 27

const DELETED_AT_ONCE = 25

export const FILES = recordKind<StoredFile>('file', ['key', 'isComing', 'isGoing', 'shownKey'])

/** Files of users, in one folder. Whoever knows the address of one can read it, unless it is guarded. */
export class FileStore {
  readonly folder: string
  readonly #store: Records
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
    makeOwnFolder(this.folder)
    this.#store = records
    this.#records = records.of(FILES)
    this.#origin = origin
    // What the end of an earlier run has cut off.
    for (const file of this.#records.list({ isComing: true })) this.#erase(file)
    for (const file of this.#records.list({ isGoing: true }))
      try {
        this.#erase(file)
      } catch (error) {
        console.error(`The deleted file "${file.name}" is still on the disk:`, error)
      }
  }

  /** Keeps a whole file or nothing of it. What `use` stores is stored with it, so that no file is left without its use. */
  async save(
    name: string,
    content: AsyncIterable<Buffer> | Buffer | string,
    ownerId: string | null,
    more: Pick<StoredFile, 'slideNotes' | 'isGuarded' | 'chatRoomId' | 'chatAuthor'> = {},
    use: (file: Stored<StoredFile>) => void = () => {},
  ): Promise<Stored<StoredFile>> {
    const key = randomBytes(16).toString('hex') + safeEnding(name)
    const path = this.pathOf({ key })
    // Known from its first byte, so that a crash leaves nothing on the disk that nobody would ever delete.
    const coming = this.#records.create({ ...more, key, name, size: 0, ownerId, isComing: true })
    try {
      if (typeof content === 'string' || Buffer.isBuffer(content)) await writeFile(path, content, LASTING)
      else {
        // It is there before anything can fail, or it would be made after it was deleted.
        const file = await open(path, 'w')
        await pipeline(content, file.createWriteStream(LASTING))
      }
      const { size } = await stat(path)
      return this.#store.together(() => {
        const file = this.#records.update(coming.id, { size, isComing: undefined })
        use(file)
        return file
      })
    } catch (error) {
      this.#erase(coming)
      throw error
    }
  }

  find = (key: string) => this.#records.find({ key })

  /** The file behind an address that `urlOf` gave. */
  findByUrl(address: string) {
    const start = this.urlOf({ key: '' })
    return address.startsWith(start) ? this.find(address.slice(start.length)) : null
  }

  /** What the disk has left. */
  freeBytes(): number {
    const { bavail, bsize } = statfsSync(this.folder)
    return bavail * bsize
  }

  /** Whether something new may take so much, and leaves the last of the disk. */
  hasSpace = (bytes = 0) => this.freeBytes() - bytes >= KEPT_FREE_BYTES

  /** Refuses it otherwise. */
  needSpace(bytes = 0) {
    if (this.hasSpace(bytes)) return
    throw new Refusal(507, text('The server has too little space left, so nothing was saved.'), {
      code: 'DISK_FULL',
    })
  }

  /** Whether a recording that runs may take so much more. */
  hasSpaceToRecord = (bytes = 0) => this.freeBytes() - bytes >= KEPT_FROM_RECORDINGS

  pathOf = ({ key }: Pick<StoredFile, 'key'>) => join(this.folder, key)

  /** Absolute, for pages of the desktop shell live at another address. */
  urlOf = ({ key }: Pick<StoredFile, 'key'>) => `${this.#origin()}/api/files/${key}`

  /** A file of its own for an account, which outlives the first one. */
  async copy(file: StoredFile, ownerId: string | null) {
    if (file.isGuarded) throw new Error('This file is not open to everybody.')
    return this.save(file.name, createReadStream(this.pathOf(file)), ownerId)
  }

  /** The account's own file behind an address has been signed. */
  keepForGood(address: string, ownerId: string | null) {
    const file = this.findByUrl(address)
    if (file && file.ownerId === ownerId) this.#records.update(file.id, { isSigned: true })
  }

  noteDots({ id }: Stored<StoredFile>, dots: number) {
    this.#records.update(id, { dots })
  }

  /** A mail carries this file. */
  keepForMail(key: string) {
    const file = this.find(key)
    if (file && !file.isMailed) this.#records.update(file.id, { isMailed: true })
  }

  /**
   * Deletes a file, unless it has been signed, once it is stored that nothing refers to it any more: a crash or a full disk
   * must not leave a clip without its video. `attempt` may tell somebody when the disk refuses to delete it.
   */
  remove({ id }: Stored<StoredFile>, attempt = (erase: () => void) => erase()) {
    const file = this.#records.get(id)
    if (!file || file.isSigned) return
    this.#records.update(id, { isGoing: true })
    this.#store.afterwards(() => attempt(() => this.#erase(file)))
  }

  removeAll() {
    for (const file of this.#records.list()) this.#erase(file)
  }

  /** As many files of an account as are deleted in a moment. Answers whether there may be more. */
  removeSomeOwnedBy(ownerId: string): boolean {
    const some = this.#records.list({ ownerId }, { limit: DELETED_AT_ONCE })
    for (const file of some)
      if (file.isMailed) this.#records.update(file.id, { ownerId: null })
      else this.#erase(file)
    return some.length === DELETED_AT_ONCE
  }

  /** The record goes last, so that a file which the disk refuses to delete can be tried again. */
  #erase(file: Stored<StoredFile>) {
    rmSync(this.pathOf(file), { force: true })
    this.#records.remove(file.id)
  }
}

const safeEnding = (name: string) => /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? ''
