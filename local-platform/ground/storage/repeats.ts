import type { Connection } from './database'

export interface KeptAnswer {
  status: number
  body: unknown
}

/**
 * Requests that must not run twice carry a key. The first one that succeeds leaves its answer here, and every repeat
 * gets that answer again; a refused one leaves nothing, so its key can still be used.
 */
export class Repeats {
  readonly #database: Connection
  readonly #running = new Map<string, Promise<KeptAnswer>>()

  constructor(database: Connection) {
    this.#database = database
  }

  async once(key: string, work: () => Promise<KeptAnswer>): Promise<KeptAnswer> {
    const kept = this.#running.get(key) ?? this.#find(key)
    if (kept) return kept
    const running = work().then((answer) => {
      if (answer.status < 400) this.#keep(key, answer)
      return answer
    })
    this.#running.set(key, running)
    try {
      return await running
    } finally {
      this.#running.delete(key)
    }
  }

  #find(key: string): KeptAnswer | null {
    const row = this.#database.prepare('SELECT status, body FROM answers WHERE key = ?').get(key)
    if (!row) return null
    const { status, body } = row as { status: number; body: string }
    return { status, body: JSON.parse(body) }
  }

  #keep(key: string, { status, body }: KeptAnswer) {
    this.#database
      .prepare('INSERT OR REPLACE INTO answers (key, status, body) VALUES (?, ?, ?)')
      .run(key, status, JSON.stringify(body ?? null))
  }
}
