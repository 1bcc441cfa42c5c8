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
 * A second thread that ends this process. If the platform is killed, a job that never stops can't
 * receive any event.
 * It also ends jobs whose pictures need too much memory, because the limit in `runApart` doesn't
 * count these.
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
// Ctrl+C also reaches this process. It must go on, because the platform first saves running
// recordings.
process.on('SIGINT', () => {})
