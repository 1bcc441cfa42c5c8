import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { StartProblem } from './database'

/** A restarted server may overlap with the one it replaces for a moment. */
const PATIENCE_MS = 5_000

/** Keeps a second server out of a data folder: each holds things in memory that the other would not know. */
export async function lockFolder(folder: string): Promise<() => void> {
  const file = join(folder, 'server.pid')
  mkdirSync(folder, { recursive: true })
  const givenUpAt = Date.now() + PATIENCE_MS
  while (!take(file)) {
    const holder = runningHolder(file)
    // Left behind by a server that was killed.
    if (holder === null) rmSync(file, { force: true })
    else if (Date.now() > givenUpAt) {
      throw new StartProblem(
        `Another server (process ${holder}) uses ${folder}. End it, or start one beside it with data of its own: PORT=3001 npm start. If none runs, delete ${file}.`,
      )
    } else await sleep(100)
  }
  return () => rmSync(file, { force: true })
}

/** Of two servers that start at the same moment only one can make the file. */
function take(file: string): boolean {
  try {
    writeFileSync(file, String(process.pid), { flag: 'wx' })
    return true
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error
    return false
  }
}

function runningHolder(file: string): number | null {
  try {
    const pid = Number(readFileSync(file, 'utf8'))
    return pid && pid !== process.pid && isRunning(pid) ? pid : null
  } catch {
    // Gone since.
    return null
  }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    // It runs, and belongs to somebody else.
    return codeOf(error) === 'EPERM'
  }
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code
