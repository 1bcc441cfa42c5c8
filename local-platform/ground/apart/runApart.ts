import { fork } from 'node:child_process'
import { createRequire } from 'node:module'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { BadFile } from './BadFile'
import { shareProcesses } from './shareProcesses'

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

/**
 * Most jobs take some seconds. Those that may take longer name their own limit, and give way to
 * others after this time.
 */
const TIME_LIMIT_MS = 20_000
/**
 * On a busy machine, starting the program may take longer than the work. This says nothing about
 * the file.
 */
const LOADING_LIMIT_MS = 120_000
const MEMORY_LIMIT_MB = 512

const runInTurn = shareProcesses(TIME_LIMIT_MS)

interface Wish {
  module: URL
  name: string
  timeLimitMs?: number
  memoryLimitMb?: number
  /** Whose file it is. */
  account?: string | null
}

/**
 * Runs work on a user's file in its own process, with limited time and memory. So no file can block
 * the sockets or crash the platform.
 * Work that takes long may be ended for that of others. It then begins again, and must allow that.
 * Rejects with `BadFile` only if the job has thrown that. All other failures, such as a limit or an
 * ended process, say nothing about the file: keep it and try again.
 */
export function runApart<Work extends (...values: never[]) => unknown>(
  { module, name, timeLimitMs = TIME_LIMIT_MS, memoryLimitMb = MEMORY_LIMIT_MB, account }: Wish,
  ...values: Parameters<Work>
): Promise<Awaited<ReturnType<Work>>> {
  const job = { module: module.href, name, values }
  const done = runInTurn(account ?? '', () => start(job, timeLimitMs, memoryLimitMb))
  return done as Promise<Awaited<ReturnType<Work>>>
}

function start(job: Job, timeLimitMs: number, memoryLimitMb: number) {
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  const child = fork(fileURLToPath(new URL('doJob.ts', import.meta.url)), [String(process.pid)], {
    cwd: fileURLToPath(new URL('../../..', import.meta.url)),
    execArgv: ['--import', loader, `--max-old-space-size=${memoryLimitMb}`],
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  })
  const end = () => void child.kill('SIGKILL')
  const endAfter = (limitMs: number) => setTimeout(end, limitMs)
  let limit = endAfter(LOADING_LIMIT_MS)
  const done = new Promise<unknown>((resolve, reject) => {
    child.on('message', (outcome: JobOutcome | typeof IS_LOADED) => {
      clearTimeout(limit)
      if (outcome === IS_LOADED) {
        limit = endAfter(timeLimitMs)
        return
      }
      if ('result' in outcome) resolve(outcome.result)
      else reject(outcome.isBadFile ? new BadFile(outcome.failure) : new Error(outcome.failure))
      end()
    })
    child.on('error', reject)
    child.once('exit', () => {
      clearTimeout(limit)
      reject(new Error(`"${job.name}" took too much time or memory.`))
    })
    child.send(job)
  })
  return { done, end }
}
