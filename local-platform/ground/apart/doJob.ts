/** The program of the process that `runApart` starts: it does one job, and is then ended. */
import { register } from 'node:module'
import { Worker } from 'node:worker_threads'
import { BadFile } from './BadFile'
import { IS_LOADED, type Job, type JobOutcome } from './runApart'

register('./loadLibrariesUnchanged.mjs', import.meta.url)

async function doJob({ module, name, values }: Job): Promise<JobOutcome> {
  try {
    const exported = (await import(module)) as Record<string, (...values: unknown[]) => unknown>
    const work = exported[name]
    process.send?.(IS_LOADED)
    return work ? { result: await work(...values) } : { failure: `${module} does not export "${name}".` }
  } catch (error) {
    const failure = error instanceof Error ? error.message : String(error)
    return { failure, isBadFile: error instanceof BadFile }
  }
}

/**
 * When the platform is killed, a job that never stops hears of no event: only another thread can end it. So it does when a
 * job's pictures take the memory of all others; the limit of `runApart` is that of plain values alone.
 */
const END_IN_TIME = `
  const { workerData: platform } = require('node:worker_threads')
  const isTooLarge = () => process.memoryUsage.rss() > 3 * 2 ** 30
  setInterval(() => {
    if (process.ppid !== platform || isTooLarge()) process.kill(process.pid, 'SIGKILL')
  }, 250)
`
new Worker(END_IN_TIME, {
  eval: true,
  execArgv: [],
  workerData: Number(process.argv[2]),
}).unref()

process.on('message', (job: Job) => void doJob(job).then((outcome) => process.send?.(outcome)))
// The platform has ended.
process.on('disconnect', () => process.exit())
// Ctrl+C reaches this program, too, and the platform first saves what is being recorded.
process.on('SIGINT', () => {})
