import type { Clock } from '../clock'
import { digestOf } from '../oneTimeSecrets'
import type { DatabaseConnection } from './database'
import type { Records } from './records'
import type { Seals } from './seals'
import { Statements } from './statements'

export interface KeptAnswer {
  status: number
  body: unknown
  /** The answer contains a session or token, so it isn't stored. A repeated request runs again. */
  isSecret?: boolean
}

interface RepeatsGround {
  database: DatabaseConnection
  records: Records
  seals: Seals
  clock: Clock
}

const KEPT_FOR_MS = 24 * 3_600_000

/**
 * Makes requests with a key run only once. The answer of the first successful one is stored, and
 * each repeat gets it for a day. Refused requests leave nothing, so their key can be used again.
 * Answers may contain personal links. So they are encrypted with the key, and only its digest is
 * stored.
 */
export class Repeats {
  readonly #sql: Statements
  readonly #records: Records
  readonly #seals: Seals
  readonly #clock: Clock
  readonly #running = new Map<string, Promise<KeptAnswer>>()

  constructor({ database, records, seals, clock }: RepeatsGround) {
    this.#sql = new Statements(database)
    this.#records = records
    this.#seals = seals
    this.#clock = clock
  }

  async once(key: string, work: () => KeptAnswer | Promise<KeptAnswer>): Promise<KeptAnswer> {
    const secret = digestOf(key)
    const kept = this.#running.get(secret) ?? this.#find(secret)
    if (kept) return kept
    // Synchronous work is stored in one transaction with its answer: after a crash there are both
    // or neither.
    const running = this.#records.answering(() => {
      const answer = work()
      return answer instanceof Promise
        ? answer.then((late) => this.#keep(secret, late))
        : this.#keep(secret, answer)
    })
    if (!(running instanceof Promise)) return running
    this.#running.set(secret, running)
    try {
      return await running
    } finally {
      this.#running.delete(secret)
    }
  }

  #find(secret: string): KeptAnswer | null {
    const [row] = this.#sql.rows<{ answer: string }>(
      'SELECT answer FROM kept_answers WHERE key = ? AND expires_at > ?',
      [this.#nameOf(secret), this.#clock.now()],
    )
    return row ? (JSON.parse(this.#seals.decrypt(secret, row.answer)) as KeptAnswer) : null
  }

  #keep(secret: string, kept: KeptAnswer): KeptAnswer {
    const { status, body = null, isSecret } = kept
    if (status >= 400 || isSecret) return kept
    const now = this.#clock.now()
    const answer = this.#seals.encrypt(secret, JSON.stringify({ status, body }))
    this.#sql.run('DELETE FROM kept_answers WHERE expires_at <= ?', [now])
    this.#sql.run('INSERT OR REPLACE INTO kept_answers (key, answer, expires_at) VALUES (?, ?, ?)', [
      this.#nameOf(secret),
      answer,
      now + KEPT_FOR_MS,
    ])
    return kept
  }

  #nameOf = (secret: string) => this.#seals.fingerprint('repeatable-request', secret)
}
