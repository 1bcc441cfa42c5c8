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
  /**
   * The name on the disk and in the address. It is random, so that nobody can guess it, with the
   * extension of the original name.
   */
  key: string
  /** As the uploader called it. */
  name: string
  size: number
  /** The speaker's notes for each page, if the file was made from a presentation. */
  slideNotes?: readonly string[]
  /** It has no open address: only a route that checks who asks may send it. */
  isGuarded?: boolean
  /** The room for whose chat it was uploaded. */
  chatRoomId?: string
  /** The room's running session may show it in its chat. */
  isInChat?: true
  /** It is deleted unless a record shows it, which is being looked up (`removeUnlessShown`). */
  removalId?: string
  /** The person who uploaded it to the chat. */
  chatAuthor?: string
  /** For pictures in a chat: the number of pixels. */
  dots?: number
  /**
   * For a PDF that is to be signed: the key of the prepared file, which people read and sign. The
   * prepared file has its own key here.
   */
  shownKey?: string
  /** Which version of the preparation has written that file. */
  shownBy?: number
  /**
   * For a prepared file: the upload that it was made from. It is made again when the preparation
   * changes.
   */
  uploadKey?: string
  /** Somebody has signed it, so it is only deleted with the account. */
  isSigned?: boolean
  /** It was sent with a mail, so it stays available even if the account is deleted. */
  isMailed?: boolean
  /** It is still being written. */
  isComing?: true
  /** It is no longer used and will be deleted next. */
  isGoing?: true
}

/** Files only count as saved once they are on the disk itself, so that they survive a power cut. */
const LASTING = { flush: true }

/**
 * Uploads must leave this much space, because anybody with an account could fill the disk. It is
 * needed for signatures, orders, live rooms and running recordings.
 */
const KEPT_FREE_BYTES = 2 ** 30
/** The part of that space that recordings must leave for everything else. */
const KEPT_FROM_RECORDINGS = 2 ** 27

const DELETED_AT_ONCE = 25

export const FILES = recordKind<StoredFile>('file', [
  'key',
  'isComing',
  'isGoing',
  'shownKey',
  'chatRoomId',
  'removalId',
])

/**
 * The files of users, in one folder. Everybody who knows a file's address can read it, unless it is
 * guarded.
 */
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
    // Removes files whose upload was interrupted when the platform last stopped.
    for (const file of this.#records.list({ isComing: true })) this.#erase(file)
    for (const file of this.#records.list({ isGoing: true }))
      try {
        this.#erase(file)
      } catch (error) {
        console.error(`The deleted file "${file.name}" is still on the disk:`, error)
      }
  }

  /**
   * Stores a complete file or nothing. The records that `use` stores are in the same transaction,
   * so that no file is left unused.
   */
  async save(
    name: string,
    content: AsyncIterable<Buffer> | Buffer | string,
    ownerId: string | null,
    more: Pick<StoredFile, 'slideNotes' | 'isGuarded' | 'chatRoomId' | 'isInChat' | 'chatAuthor'> = {},
    use: (file: Stored<StoredFile>) => void = () => {},
  ): Promise<Stored<StoredFile>> {
    const key = randomBytes(16).toString('hex') + safeEnding(name)
    const path = this.pathOf({ key })
    // Stored before the first byte, so that after a crash no unknown file stays on the disk.
    const coming = this.#records.create({ ...more, key, name, size: 0, ownerId, isComing: true })
    try {
      if (typeof content === 'string' || Buffer.isBuffer(content)) await writeFile(path, content, LASTING)
      else {
        // Created first. Otherwise a failure could delete the file before the stream creates it.
        const file = await open(path, 'w')
        await pipeline(content, file.createWriteStream(LASTING))
      }
      const { size } = await stat(path)
      return this.#store.transaction(() => {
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

  /** An absolute address, because pages of the desktop shell have another origin. */
  urlOf = ({ key }: Pick<StoredFile, 'key'>) => `${this.#origin()}/api/files/${key}`

  /** A file of its own for an account, which outlives the first one. */
  async copy(file: StoredFile, ownerId: string | null) {
    if (file.isGuarded) throw new Error('This file is not open to everybody.')
    return this.save(file.name, createReadStream(this.pathOf(file)), ownerId)
  }

  /** Marks an account's file as signed, by its address. */
  keepForGood(address: string, ownerId: string | null) {
    const file = this.findByUrl(address)
    if (file && file.ownerId === ownerId) this.#records.update(file.id, { isSigned: true })
  }

  noteDots({ id }: Stored<StoredFile>, dots: number) {
    this.#records.update(id, { dots })
  }

  /** Marks a file as sent with a mail. */
  keepForMail(key: string) {
    const file = this.find(key)
    if (file && !file.isMailed) this.#records.update(file.id, { isMailed: true })
  }

  /**
   * Deletes a file, unless it was signed. This happens after the change is stored that makes it
   * unused: otherwise a crash or a full disk could leave a clip without its video.
   * `attempt` can report it if the disk refuses.
   */
  remove({ id }: Stored<StoredFile>, attempt = (erase: () => void) => erase()) {
    const file = this.#records.get(id)
    if (!file || file.isSigned) return
    this.#records.update(id, { isGoing: true })
    this.#store.afterCommit(() => attempt(() => this.#erase(file)))
  }

  removeAll() {
    for (const file of this.#records.list()) this.#erase(file)
  }

  /**
   * Deletes some of an account's files, as many as take only a moment. Returns whether there may be
   * more.
   */
  removeSomeOwnedBy(ownerId: string): boolean {
    const some = this.#records.list({ ownerId }, { limit: DELETED_AT_ONCE })
    for (const file of some)
      if (file.isMailed) this.#records.update(file.id, { ownerId: null })
      else this.#erase(file)
    return some.length === DELETED_AT_ONCE
  }

  /** The record is removed last, so that a failed deletion can be tried again. */
  #erase(file: Stored<StoredFile>) {
    rmSync(this.pathOf(file), { force: true })
    this.#records.remove(file.id)
  }
}

const safeEnding = (name: string) => /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? ''
