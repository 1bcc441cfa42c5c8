import type { DatabaseConnection } from './database'
import type { Records } from './records'
import { Statements } from './statements'

/** A part that is written again keeps its place in the order. */
const WRITE =
  'INSERT INTO session_parts VALUES (?, ?, ?) ON CONFLICT (room_id, name) DO UPDATE SET body = excluded.body'

/** The running sessions of rooms, each in many named parts: they change far too often to be written as one record. */
export class SessionParts {
  readonly #sql: Statements
  readonly #records: Records

  constructor(database: DatabaseConnection, records: Records) {
    this.#sql = new Statements(database)
    this.#records = records
  }

  roomIds(): string[] {
    return this.#sql
      .rows<{ id: string }>('SELECT DISTINCT room_id AS id FROM session_parts')
      .map(({ id }) => id)
  }

  /** In the order in which they were first written. */
  read(roomId: string): { name: string; body: string }[] {
    return this.#sql.rows('SELECT name, body FROM session_parts WHERE room_id = ? ORDER BY rowid', [roomId])
  }

  /** All changes or none; null removes a part. */
  write(roomId: string, changes: readonly (readonly [name: string, body: string | null])[]) {
    this.#records.needStored(() => {
      for (const [name, body] of changes) {
        if (body === null)
          this.#sql.run('DELETE FROM session_parts WHERE room_id = ? AND name = ?', [roomId, name])
        else this.#sql.run(WRITE, [roomId, name, body])
      }
    })
  }

  remove(roomId: string) {
    this.#sql.run('DELETE FROM session_parts WHERE room_id = ?', [roomId])
  }
}
