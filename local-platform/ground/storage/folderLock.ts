import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import Database from 'libsql'
import { type DatabaseConnection, StartProblem } from './database'

/** During a restart, the old server may still be running for a moment. */
const PATIENCE_MS = 5_000

/**
 * Prevents a second server from using the same data folder, because each keeps data in memory that
 * the other doesn't know.
 * The lock belongs to the operating system, on an empty database. So it ends with the process, even
 * after a crash.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  mkdirSync(folder, { recursive: true })
  /** Only used to tell the user which process to end. */
  const holder = join(folder, 'server.pid')
  const lock = new Database(join(folder, 'server.lock'))
  const givenUpAt = Date.now() + PATIENCE_MS
  try {
    while (!take(lock)) {
      if (Date.now() > givenUpAt) {
        throw new StartProblem(
          `Another server${processIn(holder)} uses ${folder}. End it, or start one beside it with data of its own: PORT=3001 npm start.`,
        )
      }
      await sleep(100)
    }
    writeFileSync(holder, String(process.pid))
  } catch (error) {
    lock.close()
    throw error
  }
  return () => {
    rmSync(holder, { force: true })
    lock.close()
  }
}

function take(lock: DatabaseConnection): boolean {
  try {
    lock.exec('BEGIN EXCLUSIVE')
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'SQLITE_BUSY') throw error
    return false
  }
}

function processIn(holder: string): string {
  try {
    return ` (process ${readFileSync(holder, 'utf8')})`
  } catch {
    return ''
  }
}
