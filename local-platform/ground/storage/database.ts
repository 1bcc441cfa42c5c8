import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'

export type DatabaseConnection = Database.Database

/** A start that cannot work, told in a sentence for the person at the keyboard. */
export class StartProblem extends Error {}

/** The name of the database in the data folder. */
export const DATABASE_FILE = 'platform.db'

const TABLES = `
  CREATE TABLE IF NOT EXISTS records (
    kind TEXT NOT NULL, id TEXT NOT NULL, owner_id TEXT, body TEXT NOT NULL, PRIMARY KEY (kind, id)
  );
  CREATE INDEX IF NOT EXISTS records_of_owner ON records (owner_id, kind, id);
  CREATE INDEX IF NOT EXISTS records_with_files ON records (owner_id) WHERE instr(body, '/api/files/');
  CREATE TABLE IF NOT EXISTS kept_answers (key TEXT PRIMARY KEY, answer TEXT NOT NULL, expires_at INTEGER NOT NULL);
  CREATE INDEX IF NOT EXISTS kept_answers_by_expiry ON kept_answers (expires_at);
  CREATE TABLE IF NOT EXISTS session_parts (
    room_id TEXT NOT NULL, name TEXT NOT NULL, body TEXT NOT NULL, PRIMARY KEY (room_id, name)
  );
  DROP INDEX IF EXISTS records_by_owner;
  DROP TABLE IF EXISTS answers;
  CREATE TABLE IF NOT EXISTS facts (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;`

/** Opens the platform's one database file. Nothing that cannot be read is ever deleted or written over. */
export function openDatabase(dataFolder: string): DatabaseConnection {
  const file = join(dataFolder, DATABASE_FILE)
  try {
    mkdirSync(dataFolder, { recursive: true })
    // The database contains the outbox, so only its owner may read it. SQLite's other files get the
    // same permissions.
    writeFileSync(file, '', { flag: 'a', mode: 0o600 })
    const database = new Database(file)
    // Deleted records are overwritten. Otherwise their words stay readable in the file until others need the space.
    database.exec(
      `PRAGMA busy_timeout = 4000; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL; PRAGMA cache_size = -65536; PRAGMA secure_delete = ON;${TABLES}`,
    )
    return database
  } catch (error) {
    if (!(error instanceof Error) || !/not a database|malformed/i.test(error.message)) throw error
    throw new StartProblem(
      `${file} is no database of this platform, or it is damaged. Move it away, or name another folder with HALVO_DATA. It was left as it is.`,
      { cause: error },
    )
  }
}

/** Removes what the platform stored, and nothing else that lies in that folder. */
export function forgetData(dataFolder: string) {
  for (const name of [DATABASE_FILE, `${DATABASE_FILE}-wal`, `${DATABASE_FILE}-shm`, 'files', 'outbox']) {
    rmSync(join(dataFolder, name), { recursive: true, force: true })
  }
}

/** Says in a sentence what is wrong with the data folder; any other failure stays as it is. */
export function explainStart(error: unknown, dataFolder: string): unknown {
  if (!(error instanceof Error) || error instanceof StartProblem) return error
  if (isDiskFull(error)) {
    const message = `The disk is full, so nothing can be stored in ${dataFolder}. Make room and start again.`
    return new StartProblem(message, { cause: error })
  }
  const isFileFailure = 'path' in error || ('code' in error && String(error.code).startsWith('SQLITE_'))
  if (!isFileFailure) return error
  const message = `The data folder ${dataFolder} cannot be used: ${error.message}. HALVO_DATA names another one.`
  return new StartProblem(message, { cause: error })
}

export const isDiskFull = (error: unknown) =>
  error instanceof Error &&
  (/disk is full/i.test(error.message) || ('code' in error && /^(ENOSPC|EDQUOT)$/.test(String(error.code))))
