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
/**
 * On a busy machine, starting the program may take longer than the work. This says nothing about
 * the file.
 */
const LOADING_LIMIT_MS = 120_000
const MEMORY_LIMIT_MB = 512
/** How many jobs run at a time. An account without a running job may start one more. */
const MAX_AT_ONCE = 2

/**
 * The accounts of running and waiting jobs. The account with the fewest running jobs is next, so
 * that nobody's files delay all others.
 */
const running: string[] = []
const waiting: { account: string; begin: () => void }[] = []

function beginNext() {
  const countOf = (account: string) => running.filter((one) => one === account).length
  const [next] = waiting.toSorted((one, other) => countOf(one.account) - countOf(other.account))
  if (!next) return
  // One more may run for an account that has none.
  const places = countOf(next.account) === 0 ? MAX_AT_ONCE + 1 : MAX_AT_ONCE
  if (running.length >= places) return
  waiting.splice(waiting.indexOf(next), 1)
  running.push(next.account)
  next.begin()
}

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
 * Rejects with `BadFile` only if the job has thrown that. All other failures, such as a limit or an
 * ended process, say nothing about the file: keep it and try again.
 */
export function runApart<Work extends (...values: never[]) => unknown>(
  { module, name, timeLimitMs = TIME_LIMIT_MS, memoryLimitMb = MEMORY_LIMIT_MB, account }: Wish,
  ...values: Parameters<Work>
): Promise<Awaited<ReturnType<Work>>> {
  const owner = account ?? ''
  const turn = new Promise<void>((begin) => waiting.push({ account: owner, begin }))
  beginNext()
  const done = turn
    .then(() => run({ module: module.href, name, values }, timeLimitMs, memoryLimitMb))
    .finally(() => {
      running.splice(running.indexOf(owner), 1)
      beginNext()
    })
  return done as Promise<Awaited<ReturnType<Work>>>
}

function run(job: Job, timeLimitMs: number, memoryLimitMb: number): Promise<unknown> {
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  const child = fork(fileURLToPath(new URL('doJob.ts', import.meta.url)), [String(process.pid)], {
    cwd: fileURLToPath(new URL('../../..', import.meta.url)),
    execArgv: ['--import', loader, `--max-old-space-size=${memoryLimitMb}`],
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
