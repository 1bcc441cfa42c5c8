import { fork } from 'node:child_process'
import { createRequire } from 'node:module'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { BadFile } from './BadFile'

/** An exported function of a module, and what it is called with. Arguments and result must be plain data. */
export interface Job {
  /** The module's file address. */
  module: string
  name: string
  values: unknown[]
}

export type JobOutcome = { result: unknown } | { failure: string; isBadFile?: boolean }

/** Comes once the module is loaded, and before the work begins. */
export const IS_LOADED = 'loaded'

const TIME_LIMIT_MS = 20_000
/** On a busy machine the program alone may take longer than the work, and no file is to blame for that. */
const LOADING_LIMIT_MS = 120_000
const MEMORY_LIMIT_MB = 512
/** So many jobs run at a time; the others wait their turn. */
const lanes: Promise<unknown>[] = [Promise.resolve(), Promise.resolve()]

/**
 * Runs work on a user's file in a process of its own, with a limit on its time and memory: no file holds up the
 * sockets or ends the platform. Rejects with `BadFile` only when the job has thrown that. Any other failure, such as a
 * limit or an ended process, says nothing about the file: keep it, and try again.
 */
export function runApart<Work extends (...values: never[]) => unknown>(
  { module, name, timeLimitMs = TIME_LIMIT_MS }: { module: URL; name: string; timeLimitMs?: number },
  ...values: Parameters<Work>
): Promise<Awaited<ReturnType<Work>>> {
  const turn = lanes.shift() ?? Promise.resolve()
  const running = turn.then(() => run({ module: module.href, name, values }, timeLimitMs))
  lanes.push(running.catch(() => {}))
  return running as Promise<Awaited<ReturnType<Work>>>
}

function run(job: Job, timeLimitMs: number): Promise<unknown> {
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  const child = fork(fileURLToPath(new URL('doJob.ts', import.meta.url)), [String(process.pid)], {
    cwd: fileURLToPath(new URL('../../..', import.meta.url)),
    execArgv: ['--import', loader, `--max-old-space-size=${MEMORY_LIMIT_MB}`],
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  })
  const endAfter = (limitMs: number) => setTimeout(() => child.kill('SIGKILL'), limitMs)
  let limit = endAfter(LOADING_LIMIT_MS)
  return new Promise((resolve, reject) => {
    child.on('message', (outcome: JobOutcome | typeof IS_LOADED) => {
      clearTimeout(limit)
      if (outcome === IS_LOADED) {
        limit = endAfter(timeLimitMs)
        return
      }
      if ('result' in outcome) resolve(outcome.result)
      else reject(outcome.isBadFile ? new BadFile(outcome.failure) : new Error(outcome.failure))
      child.kill('SIGKILL')
    })
    child.on('error', reject)
    child.once('exit', () => {
      clearTimeout(limit)
      reject(new Error(`"${job.name}" took too much time or memory.`))
    })
    child.send(job)
  })
}
