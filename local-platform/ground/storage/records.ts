import type { AnyRecord } from '@protocol/fields'
import type { Connection } from './database'
import { createIds } from './ids'
import { notFound } from '../refusal'
import type { Clock } from '../clock'

export interface RecordMarks {
  id: string
  /** The account that owns the record: the id of the user who owns the workspace. */
  ownerId: string | null
  createdAt: string
  updatedAt: string
}

export type Stored<T> = T & RecordMarks

/** All records of one kind. Fields are kept under their camelCase names. */
export interface RecordsOf<T> {
  get: (id: string) => Stored<T> | null
  /** The record, or a refusal that a stranger gets too. */
  need: (id: string) => Stored<T>
  find: (match: Partial<Stored<T>>) => Stored<T> | null
  /** Oldest first, complete. */
  list: (match?: Partial<Stored<T>>) => Stored<T>[]
  create: (fields: T & { ownerId?: string | null }) => Stored<T>
  /** Replaces the fields that are named and keeps the others; `undefined` removes one. */
  update: (id: string, changes: Partial<T> & { ownerId?: string | null }) => Stored<T>
  remove: (id: string) => boolean
}

/** The platform's records: JSON texts in one table, by kind and id. */
export class Records {
  readonly nextId: () => string
  readonly #database: Connection
  readonly #clock: Clock

  constructor(database: Connection, clock: Clock) {
    this.#database = database
    this.#clock = clock
    this.nextId = createIds(clock.now)
  }

  /** Everything or nothing: a failure inside takes all of its changes back. */
  together<T>(work: () => T): T {
    return this.#database.inTransaction ? work() : (this.#database.transaction(work)() as T)
  }

  of<T extends object = AnyRecord>(kind: string): RecordsOf<T> {
    const database = this.#database
    const read = (sql: string, values: unknown[]) =>
      (database.prepare(sql).all(...values) as { body: string }[]).map(
        ({ body }) => JSON.parse(body) as Stored<T>,
      )
    const select = (match: object, more = '') => {
      const conditions = Object.entries(match).map(conditionOf)
      const where = ['kind = ?', ...conditions.map(({ sql }) => sql)].join(' AND ')
      return read(`SELECT body FROM records WHERE ${where} ORDER BY id${more}`, [
        kind,
        ...conditions.flatMap(({ values }) => values),
      ])
    }
    const write = (record: Stored<T>) => {
      database
        .prepare('INSERT OR REPLACE INTO records (kind, id, owner_id, body) VALUES (?, ?, ?, ?)')
        .run(kind, record.id, record.ownerId, JSON.stringify(record))
      return record
    }
    const get = (id: string) =>
      read('SELECT body FROM records WHERE kind = ? AND id = ?', [kind, id])[0] ?? null
    const need = (id: string) => {
      const record = get(id)
      if (!record) throw notFound()
      return record
    }
    return {
      get,
      need,
      find: (match) => select(match, ' LIMIT 1')[0] ?? null,
      list: (match = {}) => select(match),
      create: (fields) => {
        const now = this.#clock.isoNow()
        return write({
          ownerId: null,
          ...fields,
          id: this.nextId(),
          createdAt: now,
          updatedAt: now,
        } as Stored<T>)
      },
      update: (id, changes) => {
        const before = need(id)
        const { createdAt } = before
        return write({ ...before, ...changes, id, createdAt, updatedAt: this.#clock.isoNow() })
      },
      remove: (id) =>
        database.prepare('DELETE FROM records WHERE kind = ? AND id = ?').run(kind, id).changes > 0,
    }
  }

  /** Removes every record of an account, of all kinds. */
  removeOwnedBy(ownerId: string) {
    this.#database.prepare('DELETE FROM records WHERE owner_id = ?').run(ownerId)
  }

  removeAll() {
    this.#database.exec('DELETE FROM records; DELETE FROM answers;')
  }

  /** A remembered fact about this installation. */
  fact(name: string): string | null {
    const row = this.#database.prepare('SELECT value FROM facts WHERE name = ?').get(name)
    return row ? (row as { value: string }).value : null
  }

  setFact(name: string, value: string) {
    this.#database.prepare('INSERT OR REPLACE INTO facts (name, value) VALUES (?, ?)').run(name, value)
  }

  /** Addresses of own files hold the server's origin: they follow when it starts at another one. */
  moveAddresses(from: string, to: string) {
    this.#database
      .prepare('UPDATE records SET body = replace(body, ?, ?) WHERE instr(body, ?)')
      .run(from, to, from)
  }
}

function conditionOf([name, value]: [string, unknown]): { sql: string; values: unknown[] } {
  if (name === 'id') return { sql: 'id = ?', values: [value] }
  if (name === 'ownerId' && value !== null) return { sql: 'owner_id = ?', values: [value] }
  const path = `$."${name}"`
  if (value === null || value === undefined) return { sql: 'json_extract(body, ?) IS NULL', values: [path] }
  return {
    sql: 'json_extract(body, ?) = ?',
    values: [path, typeof value === 'boolean' ? Number(value) : value],
  }
}
