/*
 * Checks how work on files is isolated, timed and shared out. Most tests pass small pieces of code
 * to `runApart`, which runs them in real child processes. The test of long work calls
 * `shareProcesses` directly with timers in place of processes, and the last one kills a whole
 * platform process.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { BadFile } from './BadFile'
import { runApart } from './runApart'
import { shareProcesses } from './shareProcesses'

/**
 * The code becomes a module in a `data:` address, so no file is needed. Without `timeLimitMs`, the
 * default of `runApart` applies.
 */
const jobOf = (code: string, timeLimitMs?: number) => ({
  module: new URL(`data:text/javascript,export const work = ${code}`),
  name: 'work',
  timeLimitMs,
})

it('ends work that never stops, survives work that ends its process, and continues with the next', async () => {
  const jobs = [
    jobOf('() => { for (;;); }', 1_500),
    jobOf('() => process.kill(process.pid, 9)'),
    jobOf('(n) => n * 2'),
  ]
  const outcomes = await Promise.allSettled(jobs.map((job) => runApart<(n: number) => number>(job, 21)))
  expect(outcomes).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }, { value: 42 }])
})

it('lets nobody hold up others with files that take long', async () => {
  const ended: string[] = []
  const start = (account: string, code: string) =>
    runApart({ ...jobOf(code, 1_500), account })
      .catch(() => {})
      .then(() => ended.push(account))
  // These share one account, so only two run at a time. Ida's account has nothing running and may
  // start a third job; Gus gets a place no later than when hers ends.
  const endless = Array.from({ length: 5 }, () => start('flood', '() => { for (;;); }'))
  await Promise.all([...endless, start('Ida', '() => 42'), start('Gus', '() => 42')])
  // Leaves room for two of the endless jobs to reach their limit first.
  expect(ended.slice(0, 4)).toEqual(expect.arrayContaining(['Gus', 'Ida']))
})

it('lets short work through while several accounts have work that takes long, which then goes on', async () => {
  // Work counts as slow after 100 ms, so each job of 600 ms can be asked to give way.
  const runInTurn = shareProcesses(100)
  const ended: string[] = []
  const start = (account: string, ms: number) =>
    runInTurn(account, () => {
      let end = () => {}
      const done = new Promise<void>((resolve, reject) => {
        setTimeout(resolve, ms)
        // Rejecting is what lets a job give way: `shareProcesses` then queues it as long work and
        // calls this start function again, with a new timer.
        end = () => reject(new Error('It was ended.'))
      })
      return { done, end }
    }).then(() => ended.push(account))
  const long = ['one', 'two', 'three', 'four', 'five', 'six'].map((account) => start(account, 600))
  await start('Ida', 1)
  expect(ended).toEqual(['Ida'])
  // Would reject if a job that gave way were not begun again.
  await Promise.all(long)
})

it('counts the time of the work alone, not how long a busy machine takes to load its program', async () => {
  // The top-level await delays loading by 1,500 ms, longer than the limit of 1,000 ms, which
  // starts only when the child reports `IS_LOADED`.
  const slowlyLoaded = '(await new Promise((done) => setTimeout(done, 1_500)), () => 42)'
  expect(await runApart(jobOf(slowlyLoaded, 1_000))).toBe(42)
})

it('tells a bad file from work that failed for another reason', async () => {
  const badFile = JSON.stringify(new URL('BadFile.ts', import.meta.url).href)
  const read = (failure: string) =>
    `() => import(${badFile}).then(({ readingFile }) => readingFile(async () => { throw ${failure} }))`
  // The error object itself is not sent back: the child reports `isBadFile`, and `runApart`
  // creates a new `BadFile` from it.
  const outcomeOf = (failure: string) => runApart(jobOf(read(failure))).catch((error: unknown) => error)
  expect(await outcomeOf('new TypeError("No such table")')).toBeInstanceOf(BadFile)
  expect(
    await outcomeOf('Object.assign(new Error("Too many open files"), { code: "EMFILE" })'),
  ).not.toBeInstanceOf(BadFile)
})

it('leaves no endless work running when the platform is killed', { timeout: 60_000 }, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'halvo-apart-'))
  const pidFile = join(folder, 'pid')
  // Writes its process id before the loop, which then blocks every event in that process,
  // including `disconnect`. Only the second thread in `doJob` can still end it.
  const work = `async () => {
    const { writeFileSync } = await import('node:fs');
    writeFileSync(${JSON.stringify(pidFile)}, String(process.pid));
    for (;;);
  }`
  const { module } = jobOf(work)
  const start = `import { runApart } from ${JSON.stringify(new URL('runApart.ts', import.meta.url).href)}
    await runApart({ module: new URL(${JSON.stringify(module.href)}), name: 'work', timeLimitMs: 50_000 })`
  const platform = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '--eval', start])
  try {
    const pid = await vi.waitFor(() => Number(readFileSync(pidFile, 'utf8')), 40_000)
    platform.kill('SIGKILL')
    // Signal 0 only asks whether the process exists, and throws once it is gone. The wait is far
    // shorter than the job's own limit of 50 seconds.
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow(), 15_000)
  } finally {
    platform.kill('SIGKILL')
    rmSync(folder, { recursive: true })
  }
})
