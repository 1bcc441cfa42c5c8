import { open } from 'node:fs/promises'
import type { AnyRecord } from '@protocol/fields'
import type { Clock } from '../clock'
import { notFound, noSpaceForMore, tooLarge } from '../refusal'
import { fieldSql, type Match, matchSql } from './conditions'
import type { DatabaseConnection } from './database'
import { createIds } from './ids'
import {
  chooseIndex,
  declaredKinds,
  type FieldOf,
  indexSql,
  type RecordKind,
  sortedSql,
  type Stored,
} from './recordKind'
import { Statements } from './statements'
import { Transactions } from './transactions'

export { MADE_BY_HAND, recordKind, type RecordKind, type Stored } from './recordKind'

/** The order of a list, and the part of it that is wanted. Records without the field come last either way. */
export interface Listing<T> {
  /** The time of creation when none is named. */
  orderBy?: FieldOf<T>
  descending?: boolean
  limit?: number
  skip?: number
}

/** All records of one kind. Fields are kept under their camelCase names; matching, order and limit run in SQL. */
export interface RecordsOf<T> {
  get: (id: string) => Stored<T> | null
  /** The records that exist, in the order of these ids. */
  getAll: (ids: readonly string[]) => Stored<T>[]
  /** The record. If it is missing, throws a refusal that may also be shown to strangers. */
  need: (id: string) => Stored<T>
  /** The first of the list. */
  find: (match: Match<Stored<T>>, listing?: Listing<T>) => Stored<T> | null
  /** Oldest first and complete, unless the listing says otherwise. */
  list: (match?: Match<Stored<T>>, listing?: Listing<T>) => Stored<T>[]
  /** The ids of the same list, in pieces that can each be read quickly. */
  listPieces: (match?: Match<Stored<T>>, listing?: Listing<T>) => string[][]
  count: (match?: Match<Stored<T>>) => number
  /**
   * The size of an account's records in bytes. Each counts as at least a kilobyte. `without` leaves
   * out parts of them, such as "$.data.list[0]".
   */
  weigh: (ownerId: string, match?: Match<Stored<T>>, without?: readonly string[]) => number
  /** The total of a field that holds numbers. */
  sum: (field: FieldOf<T>, match: Match<Stored<T>>) => number
  /**
   * In one query: the number of records, the sum of each of these numbers or flags, and how many
   * records have each of the other fields.
   */
  tally: <Added extends FieldOf<T>, Given extends FieldOf<T>>(
    match: Match<Stored<T>>,
    fields: { added: readonly Added[]; given: readonly Given[] },
  ) => Record<Added | Given | 'count', number>
  create: (fields: T & { ownerId?: string | null }) => Stored<T>
  /** Replaces the fields that are named and keeps the others; `undefined` removes one. */
  update: (id: string, changes: Partial<T> & { ownerId?: string | null }) => Stored<T>
  remove: (id: string) => boolean
  /** Returns how many were removed. */
  removeWhere: (match: Match<Stored<T>>) => number
}

/** Many small changes can make a record large. The limit keeps it fast to read. */
const LARGEST_RECORD = 4_000_000
const BYTES_IN_A_PIECE = 100_000
const READ_AT_ONCE = 25
export const FILE_ADDRESS = /\/api\/files\/(\w+(?:\.\w+)?)/g
const REMOVED_AT_ONCE = 100
const FEW_PAGES = 10_000
const USUAL_RECORD = 1_000
/** The cost of a record of this size. Small ones cost something, too. */
const weightSql = (bytes: string) => `max(${bytes}, ${USUAL_RECORD})`
const WEIGHT_SQL = weightSql('octet_length(body)')

/** The platform's records: JSON texts in one table, by kind and id. */
export class Records extends Transactions {
  readonly nextId: () => string
  readonly #database: DatabaseConnection
  readonly #sql: Statements
  readonly #clock: Clock
  readonly #indexed = new WeakSet<object>()
  #flushing: Promise<void> | null = null
  #nextFlush: Promise<void> | null = null

  constructor(database: DatabaseConnection, clock: Clock) {
    super(database)
    this.#database = database
    this.#sql = new Statements(database)
    this.#clock = clock
    const [latest] = this.#sql.rows<{ id: string | null }>('SELECT max(id) AS id FROM records')
    this.nextId = createIds(clock.now, latest?.id ?? undefined)
  }

  /** The records of a kind that `recordKind` has declared. */
  of<T extends object = AnyRecord>(kind: RecordKind<T>): RecordsOf<T> {
    const { name } = kind
    const read = (sql: string, values: readonly (string | number)[]) =>
      this.#sql.rows<{ body: string }>(sql, values).map(({ body }) => JSON.parse(body) as Stored<T>)
    const get = (id: string) =>
      read('SELECT body FROM records WHERE kind = ? AND id = ?', [name, id])[0] ?? null
    const need = (id: string) => {
      const record = get(id)
      if (!record) throw notFound()
      return record
    }
    const listSql = (
      columns: string,
      match: Match<Stored<T>> = {},
      { orderBy, descending, limit = -1, skip = 0 }: Listing<T> = {},
    ): Parameters<typeof read> => {
      // Ids grow with time, so they also sort by creation.
      const field = !orderBy || orderBy === 'createdAt' ? 'id' : orderBy
      const { text, values } = this.#from(kind, match, field)
      const sql = `SELECT ${columns} ${text} ${orderSql(field, descending)} LIMIT ? OFFSET ?`
      return [sql, [...values, limit, skip]]
    }
    const list: RecordsOf<T>['list'] = (match, listing) => read(...listSql('body', match, listing))
    const weigh: RecordsOf<T>['weigh'] = (ownerId, match, without = []) => {
      const { text, values } = this.#from(kind, { ...match, ownerId })
      const parts = without.map(() => ' - ifnull(octet_length(json_extract(body, ?)), 0)').join('')
      const sql = `SELECT total(${weightSql(`octet_length(body)${parts}`)}) AS sum ${text}`
      return this.#sql.rows<{ sum: number }>(sql, [...without, ...values])[0]?.sum ?? 0
    }
    const { mostBytes } = kind
    const write = (record: Stored<T>, before?: Stored<T>) => {
      const body = JSON.stringify(record)
      // An account that has reached the limit can still make its records smaller.
      const isMore = () =>
        !before || (body.length > USUAL_RECORD && body.length > JSON.stringify(before).length)
      if (mostBytes && record.ownerId && isMore() && weigh(record.ownerId) + body.length > mostBytes)
        throw noSpaceForMore()
      return this.#write(name, record, body)
    }
    return {
      get,
      getAll: (ids) => ids.flatMap((id) => get(id) ?? []),
      need,
      list,
      listPieces: (match, listing) => {
        const columns = `id, ${WEIGHT_SQL} AS weight`
        const rows = this.#sql.rows<{ id: string; weight: number }>(...listSql(columns, match, listing))
        const pieces: string[][] = []
        let weight = 0
        for (const row of rows) {
          if (weight === 0) pieces.push([])
          pieces.at(-1)?.push(row.id)
          weight += row.weight
          if (weight > BYTES_IN_A_PIECE) weight = 0
        }
        return pieces
      },
      find: (match, listing) => list(match, { ...listing, limit: 1 })[0] ?? null,
      count: (match = {}) => {
        const { text, values } = this.#from(kind, match)
        return this.#sql.rows<{ count: number }>(`SELECT count(*) AS count ${text}`, values)[0]?.count ?? 0
      },
      weigh,
      sum: (field, match) => {
        const { text, values } = this.#from(kind, match)
        return (
          this.#sql.rows<{ sum: number }>(`SELECT total(${fieldSql(field)}) AS sum ${text}`, values)[0]
            ?.sum ?? 0
        )
      },
      tally: (match, { added, given }) => {
        const { text, values } = this.#from(kind, match)
        const columns = [
          'count(*) AS count',
          ...added.map((field) => `total(${fieldSql(field)}) AS ${field}`),
          ...given.map((field) => `count(${fieldSql(field)}) AS ${field}`),
        ]
        const [row] = this.#sql.rows<ReturnType<RecordsOf<T>['tally']>>(`SELECT ${columns} ${text}`, values)
        return row as NonNullable<typeof row>
      },
      create: (fields) => {
        const now = this.#clock.isoNow()
        return write({
          ownerId: null,
          ...fields,
          id: this.nextId(),
          createdAt: now,
          updatedAt: now,
        })
      },
      update: (id, changes) => {
        const before = need(id)
        const { createdAt } = before
        return write({ ...before, ...changes, id, createdAt, updatedAt: this.#clock.isoNow() }, before)
      },
      remove: (id) => this.#run('DELETE FROM records WHERE kind = ? AND id = ?', [name, id]) > 0,
      removeWhere: (match) =>
        this.change(() => {
          // If this is repeated later, the index may have to be created again.
          const { text, values } = this.#from(kind, match)
          return this.#sql.run(`DELETE ${text}`, values)
        }),
    }
  }

  /**
   * Removes some of an account's records, of all kinds, as many as take only a moment. Returns
   * whether there may be more.
   */
  removeSomeOwnedBy(ownerId: string): boolean {
    const some = 'SELECT rowid FROM records WHERE owner_id = ? LIMIT ?'
    const values = [ownerId, REMOVED_AT_ONCE]
    return this.#run(`DELETE FROM records WHERE rowid IN (${some})`, values) === REMOVED_AT_ONCE
  }

  /**
   * The keys of the files to which an account's records refer, leaving out one kind of record. Reads
   * a few records after a place, or one large one, and returns the place of the last one, or null if
   * there are no more. A record that is changed comes again.
   */
  readFileKeys(ownerId: string, except: RecordKind<unknown>, after: number) {
    const sql = `SELECT rowid AS place, ${WEIGHT_SQL} AS weight FROM records INDEXED BY records_with_files
      WHERE owner_id = ? AND rowid > ? AND instr(body, '/api/files/') AND kind <> ? ORDER BY rowid LIMIT ?`
    const values = [ownerId, after, except.name, READ_AT_ONCE]
    const keys = new Set<string>()
    let lastPlace: number | null = null
    let read = 0
    for (const { place, weight } of this.#sql.rows<{ place: number; weight: number }>(sql, values)) {
      if (read > 0 && read + weight > BYTES_IN_A_PIECE) break
      const [row] = this.#sql.rows<{ body: string }>('SELECT body FROM records WHERE rowid = ?', [place])
      for (const [, key = ''] of row?.body.matchAll(FILE_ADDRESS) ?? []) keys.add(key)
      lastPlace = place
      read += weight
    }
    return { keys, lastPlace }
  }

  removeAll() {
    this.#database.exec('DELETE FROM records; DELETE FROM kept_answers; DELETE FROM session_parts;')
  }

  /**
   * Resolves when everything that was stored before this call would survive a power cut. Without
   * it, the last seconds may be lost. Calls during a write share the next one.
   */
  flush(): Promise<void> {
    this.#nextFlush ??= (this.#flushing ?? Promise.resolve()).then(() => {
      const flushing = this.#writeOut()
      this.#flushing = flushing.catch(() => {})
      this.#nextFlush = null
      return flushing
    })
    return this.#nextFlush
  }

  /**
   * SQLite first appends each change to this file. It moves them to the main file when they are on
   * the disk.
   */
  async #writeOut() {
    const [database] = this.#sql.rows<{ file: string }>('SELECT file FROM pragma_database_list', [])
    const log = await open(`${database?.file}-wal`, 'r+')
    try {
      await log.datasync()
    } finally {
      await log.close()
    }
  }

  /** How large the database is, and how many kinds of record it holds. */
  measure(): { usedBytes: number; fileBytes: number; kinds: number } {
    const fileBytes = this.#pragma('page_count') * this.#pragma('page_size')
    const kinds = this.#ask('SELECT count(DISTINCT kind) AS value FROM records')
    return { usedBytes: this.usedBytes(), fileBytes, kinds }
  }

  /** What the records take of the database's file. */
  usedBytes = () => (this.#pragma('page_count') - this.#pragma('freelist_count')) * this.#pragma('page_size')

  #ask = (sql: string) => this.#sql.rows<{ value: number }>(sql, [])[0]?.value ?? 0
  #pragma = (name: string) => this.#ask(`SELECT ${name} AS value FROM pragma_${name}`)

  /**
   * Creates the indexes of a new version before anybody can connect. With millions of records, each
   * takes seconds. In a small database the first search creates them quickly enough.
   */
  prepareIndexes() {
    if (this.#pragma('page_count') < FEW_PAGES) return
    const isUsed = ({ name }: RecordKind<unknown>) =>
      this.#sql.rows('SELECT 1 FROM records WHERE kind = ? LIMIT 1', [name]).length > 0
    declaredKinds.filter(isUsed).forEach((kind) => this.#makeIndexes(kind))
  }

  /** A stored fact about this installation. */
  fact(name: string): string | null {
    return (
      this.#sql.rows<{ value: string }>('SELECT value FROM facts WHERE name = ?', [name])[0]?.value ?? null
    )
  }

  setFact(name: string, value: string) {
    this.#sql.run('INSERT OR REPLACE INTO facts (name, value) VALUES (?, ?)', [name, value])
  }

  /**
   * The addresses of stored files contain the server's origin, so they are changed when that
   * changes.
   */
  moveAddresses(from: string, to: string) {
    for (const table of ['records', 'session_parts']) {
      this.#sql.run(`UPDATE ${table} SET body = replace(body, ?, ?) WHERE instr(body, ?)`, [from, to, from])
    }
  }

  #run(sql: string, values: Parameters<Statements['run']>[1]): number {
    return this.change(() => this.#sql.run(sql, values))
  }

  #write<T>(kind: string, record: Stored<T>, body: string): Stored<T> {
    if (body.length > LARGEST_RECORD) throw tooLarge()
    const values = [kind, record.id, record.ownerId ?? null, body]
    this.#run('INSERT OR REPLACE INTO records (kind, id, owner_id, body) VALUES (?, ?, ?, ?)', values)
    return record
  }

  #makeIndexes(kind: RecordKind<unknown>) {
    if (this.#indexed.has(kind)) return
    for (const statement of indexSql(kind)) this.#database.exec(statement)
    this.#indexed.add(kind)
    this.onRollback(() => this.#indexed.delete(kind))
  }

  /**
   * FROM and WHERE of a search. The kind must be part of the SQL text, because each index only
   * covers one kind.
   */
  #from(kind: RecordKind<unknown>, match: object, orderBy = 'id') {
    const { text, values } = matchSql(match as AnyRecord)
    this.#makeIndexes(kind)
    const index = chooseIndex(kind, match as AnyRecord, orderBy)
    const table = index ? `records INDEXED BY ${index}` : 'records'
    return { text: `FROM ${table} WHERE kind = '${kind.name}' AND ${text}`, values }
  }
}

function orderSql(field: string, descending = false): string {
  const direction = descending ? 'DESC' : 'ASC'
  const first = field === 'id' ? '' : `${sortedSql(field)} ${direction} NULLS LAST, `
  return `ORDER BY ${first}id ${direction}`
}
