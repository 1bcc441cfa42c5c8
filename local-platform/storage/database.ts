import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'

export type Connection = Database.Database

/** A start that cannot work, told in a sentence for the person at the keyboard. */
export class StartProblem extends Error {}

const FILE_NAME = 'platform.db'

const TABLES = `
  CREATE TABLE IF NOT EXISTS records (
    kind TEXT NOT NULL, id TEXT NOT NULL, owner_id TEXT, body TEXT NOT NULL, PRIMARY KEY (kind, id)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS records_by_owner ON records (kind, owner_id);
  CREATE TABLE IF NOT EXISTS answers (key TEXT PRIMARY KEY, status INTEGER NOT NULL, body TEXT NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS facts (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;`

/** Opens the platform's one database file. Nothing that cannot be read is ever deleted or written over. */
export function openDatabase(dataFolder: string): Connection {
  const file = join(dataFolder, FILE_NAME)
  try {
    mkdirSync(dataFolder, { recursive: true })
    const database = new Database(file)
    database.exec(
      `PRAGMA busy_timeout = 4000; PRAGMA journal_mode = WAL; PRAGMA synchronous = NORMAL;${TABLES}`,
    )
    return database
  } catch (error) {
    throw new StartProblem(explain(error, file), { cause: error })
  }
}

/** Removes what the platform stored, and nothing else that lies in that folder. */
export function forgetData(dataFolder: string) {
  for (const name of [FILE_NAME, `${FILE_NAME}-wal`, `${FILE_NAME}-shm`, 'files']) {
    rmSync(join(dataFolder, name), { recursive: true, force: true })
  }
}

function explain(error: unknown, file: string): string {
  const reason = error instanceof Error ? error.message : String(error)
  if (/not a database|malformed/i.test(reason)) {
    return `${file} is no database of this platform, or it is damaged. Move it away, or name another folder with HALVO_DATA. It was left as it is.`
  }
  if (isDiskFull(error)) return `The disk is full: ${file} cannot be written.`
  return `The data folder cannot be used (${file}): ${reason}`
}

export const isDiskFull = (error: unknown) =>
  error instanceof Error &&
  (/disk is full|ENOSPC/i.test(error.message) || ('code' in error && error.code === 'ENOSPC'))
