import type { DatabaseConnection } from './database'

type Values = readonly (string | number | null)[]

/**
 * Requests can cause countless different searches, so the number of prepared statements is limited.
 */
const MAX_KEPT = 500

/** Runs SQL, and prepares each statement once. */
export class Statements {
  readonly #database: DatabaseConnection
  readonly #prepared = new Map<string, ReturnType<DatabaseConnection['prepare']>>()

  constructor(database: DatabaseConnection) {
    this.#database = database
  }

  rows<Row>(sql: string, values: Values = []): Row[] {
    return this.#prepare(sql).all(checked(values)) as Row[]
  }

  /** Returns how many rows were changed. */
  run(sql: string, values: Values = []): number {
    return this.#prepare(sql).run(checked(values)).changes
  }

  #prepare(sql: string) {
    // Without this check, the driver's own statements would go on working or end the process.
    if (!this.#database.open) throw new Error('The database is closed.')
    const known = this.#prepared.get(sql)
    if (known) return known
    if (this.#prepared.size >= MAX_KEPT) this.#prepared.clear()
    const statement = this.#database.prepare(sql)
    this.#prepared.set(sql, statement)
    return statement
  }
}

/**
 * The driver ends the process if a value has another type, and data from a request can have any.
 */
function checked(values: Values): Values {
  const isPlain = (value: unknown) => value === null || typeof value === 'string' || typeof value === 'number'
  if (!values.every(isPlain)) throw new Error('The database takes texts, numbers and null.')
  return values
}
