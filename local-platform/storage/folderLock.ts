import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { StartProblem } from './database'

/** A restarted server may overlap with the one it replaces for a moment. */
const PATIENCE_MS = 5_000

/** Keeps a second server out of a data folder: each holds things in memory that the other would not know. */
export async function lockFolder(folder: string): Promise<() => void> {
  const file = join(folder, 'server.pid')
  const givenUpAt = Date.now() + PATIENCE_MS
  for (let holder = runningHolder(file); holder !== null; holder = runningHolder(file)) {
    if (Date.now() > givenUpAt) {
      throw new StartProblem(
        `Another server (process ${holder}) uses ${folder}. End it, or name another folder with HALVO_DATA. If none runs, delete ${file}.`,
      )
    }
    await sleep(100)
  }
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, String(process.pid))
  return () => rmSync(file, { force: true })
}

function runningHolder(file: string): number | null {
  try {
    const pid = Number(readFileSync(file, 'utf8'))
    if (!pid || pid === process.pid) return null
    process.kill(pid, 0)
    return pid
  } catch {
    // No such file, or no such process any more.
    return null
  }
}
